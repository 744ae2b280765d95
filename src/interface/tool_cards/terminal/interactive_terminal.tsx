/*
 * Draws a shell command as a terminal: a header with title, status and copy button, the screen
 * with command and output, and an input bar. The view inside the terminal prop decides what is
 * shown, while readScreen makes the screen's text from the tool part and the live output. What the
 * user types goes back through the draft and the send function of the same terminal, so these
 * components keep no input state of their own.
 */
import { useStore } from '@nanostores/react';
import { Check, Copy, LoaderCircle } from 'lucide-react';
import { useLayoutEffect, useMemo, useRef } from 'react';
import { Button } from '../../design/button';
import { ScrollBox } from '../../design/scroll_box';
import type { ToolUiPart } from '../../messages/tools/tool_ui_part';
import { AsWritten } from '../../rich_content/as_written';
import { useCopy } from '../../stores/use_copy';
import { appLocale } from '../../texts/active_locale';
import { useInLocale } from '../../texts/bilingual_text';
import { useMessages } from '../../texts/message_formatter';
import { readScreen, type TerminalView } from './terminal_view';
import type { Terminal } from './use_terminal';

/** The screen of a shell command, and its keyboard while it runs. Dark in both themes, as terminals are. */
export function InteractiveTerminal({ part, terminal }: { part: ToolUiPart; terminal: Terminal }) {
  const translate = useMessages();
  const { copied, copy } = useCopy<'screen'>();
  const { view, live } = terminal;
  // Subscribes to the language. The value is used only as a dependency below, where a change makes
  // the memo read the screen again.
  const locale = useStore(appLocale);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a command without output says so in the user's language
  const screen = useMemo(() => readScreen(part, live), [part, live, locale]);
  const box = useRef<HTMLDivElement>(null);
  // Waiting for input counts as running too, so the cursor stays and the screen keeps following
  // its end.
  const isRunning = view.state !== 'idle';

  // A running command is read at its end.
  // biome-ignore lint/correctness/useExhaustiveDependencies: follows every new text.
  useLayoutEffect(() => {
    // As a layout effect this runs before the browser paints, so new text doesn't flash at the old
    // scroll position. Once the command is idle the position is left alone, and the reader can
    // scroll through the output undisturbed.
    if (isRunning) box.current?.scrollTo({ top: box.current.scrollHeight });
  }, [screen.text, isRunning]);

  // Used for the screen and for copying, so both show the command with the same `$` before it.
  const commandLine = `$ ${view.command}`;
  // Blank output is left out: `ls` without any copies as `$ ls`, with no line break after it. The
  // arrow, the cursor and the note on truncation are not part of the copy.
  const copyScreen = () =>
    copy('screen', [commandLine, screen.text].filter((text) => text.trim()).join('\n'));
  const CopyIcon = copied ? Check : Copy;
  // The cursor depends on isRunning and the input bar on view.takesInput. These are separate
  // conditions, so a command can run without offering the bar.
  return (
    <div
      className="dark overflow-hidden rounded-lg border border-border-subtle bg-background font-mono text-2xs text-foreground"
      data-testid="terminal-emulator"
    >
      <div
        className="flex items-center gap-item-gap border-border-subtle border-b bg-card px-badge-inset py-stack text-muted-foreground"
        data-testid="terminal-header"
      >
        <span aria-hidden className="flex gap-stack">
          {['bg-destructive', 'bg-warning', 'bg-success'].map((colour) => (
            <i key={colour} className={`size-card-pad-sm rounded-full ${colour}`} />
          ))}
        </span>
        <span className="flex-1 truncate">{view.title}</span>
        <TerminalStatus view={view} />
        <button
          type="button"
          className="flex items-center gap-stack rounded-sm font-sans hover:text-foreground"
          data-testid="terminal-copy"
          onClick={copyScreen}
        >
          <CopyIcon aria-hidden className="size-icon-2xs" />
          {translate(copied ? 'common.copied' : 'common.copy')}
        </button>
      </div>
      <ScrollBox
        ref={box}
        className="max-h-image-preview whitespace-pre-wrap px-card-compact py-card-pad-sm [overflow-wrap:anywhere]"
        data-testid="terminal-screen"
      >
        <div>
          <span aria-hidden className="text-success">
            ➜{' '}
          </span>
          <span aria-hidden className="text-info">
            ~{' '}
          </span>
          <AsWritten text={commandLine} />
        </div>
        <div className="text-muted-foreground">
          {screen.text}
          {isRunning && (
            <span
              aria-hidden
              data-terminal-cursor
              className="animate-pulse text-foreground motion-reduce:animate-none"
            >
              ▋
            </span>
          )}
        </div>
        {screen.truncated && (
          <div className="text-muted-foreground" data-testid="tool-output-truncated">
            … ({translate('chat.toolOutputTruncated')})
          </div>
        )}
      </ScrollBox>
      {view.takesInput && <TerminalInput terminal={terminal} />}
    </div>
  );
}

/**
 * The state is asked before the exit code, so a code counts only when the command neither works
 * nor waits.
 */
function TerminalStatus({ view: { state, exitCode } }: { view: TerminalView }) {
  const inLocale = useInLocale();
  const translate = useMessages();
  if (state === 'awaiting_input') {
    return (
      <span className="font-sans text-warning-foreground-aa" data-testid="terminal-status">
        {translate('chat.executionAwaitingInput')}
      </span>
    );
  }
  if (state === 'working') {
    return (
      <span className="flex items-center gap-stack font-sans text-info" data-testid="terminal-status">
        <LoaderCircle aria-hidden className="size-icon-2xs animate-spin motion-reduce:animate-none" />
        {inLocale({ zh: '运行中', en: 'Running' })}
      </span>
    );
  }
  // Compared with null because 0 is a code worth showing: it means success, and a test for
  // truthiness would hide it. Without a code there is nothing to report.
  if (exitCode === null) return null;
  return (
    <span
      className={exitCode === 0 ? 'text-success-foreground-aa' : 'text-destructive-text'}
      data-testid="terminal-status"
    >
      exit {exitCode}
    </span>
  );
}

/**
 * The draft belongs to the terminal and not to this component, so removing the bar doesn't by
 * itself drop what was typed.
 */
function TerminalInput({ terminal: { view, draft, setDraft, send } }: { terminal: Terminal }) {
  const inLocale = useInLocale();
  const translate = useMessages();
  // Changes the wording only; input is sent in the same way whether or not the command has asked
  // for it.
  const isAwaited = view.state === 'awaiting_input';
  // The name for screen readers, which remains when typing has replaced the placeholder.
  const label = isAwaited
    ? { zh: '终端正在等待输入', en: 'The terminal awaits input' }
    : { zh: '终端输入', en: 'Terminal input' };
  // Tells in addition that Enter sends, since the field itself doesn't show it.
  const placeholder = isAwaited
    ? { zh: '终端正在等待输入，输入后按 Enter 发送…', en: 'The terminal awaits input. Press Enter to send…' }
    : { zh: '输入指令或内容按 Enter 发送至终端…', en: 'Type for the terminal, Enter to send…' };
  // The Enter key in the field and the send button both submit the form and so send the draft. The
  // other two buttons send a named key, `enter` or `interrupt`, and leave the draft out.
  return (
    <form
      className="flex items-center gap-item-gap-sm border-border-subtle border-t bg-card px-card-compact py-control-tight"
      data-testid="terminal-input-bar"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        // The draft goes out as it stands, untrimmed and even when empty. The object form marks a
        // typed line, in contrast to the plain strings for keys.
        send({ line: draft });
      }}
    >
      <span aria-hidden className="text-success">
        &gt;
      </span>
      <input
        className="min-w-none flex-1 bg-transparent outline-none placeholder:text-muted-foreground"
        data-testid="terminal-input"
        aria-label={inLocale(label)}
        placeholder={inLocale(placeholder)}
        autoComplete="off"
        spellCheck={false}
        value={draft}
        onChange={(event) => setDraft(event.target.value)}
      />
      <Button type="submit" size="2xs" variant="secondary" testid="terminal-send">
        {translate('chat.send')}
      </Button>
      <Button size="2xs" variant="ghost" testid="terminal-enter" onClick={() => send('enter')}>
        Enter ↵
      </Button>
      <Button
        size="2xs"
        variant="destructive-ghost"
        testid="terminal-interrupt"
        onClick={() => send('interrupt')}
      >
        Ctrl+C
      </Button>
    </form>
  );
}
