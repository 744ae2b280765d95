import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { provider } from '../data/shapes/provider_shapes';
import { type ScriptedBridge, scriptBridge } from '../data/testing/scripted_bridge';
import '../design/design.css';
import { activeLocale } from '../texts/active_locale';
import { ChatComposer } from './chat_composer';
import type { ChatComposerProps } from './chat_composer_props';
import { createComposer } from './composer';
import { createDraftEditor, type DraftEditor } from './draft/draft_editor';
import { composerDraftText, type Draft, type DraftPart } from './draft/draft_parts';
import { SendButton } from './toolbar/send_button';
import { VoiceRecordingPanel } from './voice/voice_controls';
import { createVoiceInput } from './voice/voice_input';

const text = (value: string): DraftPart => ({ type: 'text', text: value });
const pixel = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==';
const image = (attachmentId: string): DraftPart => ({
  type: 'image',
  attachmentId,
  name: `${attachmentId}.gif`,
  mimeType: 'image/gif',
  previewUrl: pixel,
});

let root: Root;
let bridge: ScriptedBridge;
let editor: DraftEditor;
const submit = vi.fn();

/** A screen that sends what its composer submits, and clears the draft. */
function Screen(props: Partial<ChatComposerProps>) {
  return (
    <ChatComposer
      draft={editor}
      projectId="p"
      sessionId="s"
      onSubmit={() => {
        submit(composerDraftText(editor.draft.get()));
        editor.adopt([], 's');
      }}
      {...props}
    />
  );
}

const field = () => page.getByTestId('composer-textarea');
const sendKey = (key: string) => userEvent.keyboard(key);
/** The draft as a text, each attachment as its id in brackets. */
const draft = () =>
  editor.draft
    .get()
    .map((part) => (part.type === 'text' ? part.text : `[${part.attachmentId}]`))
    .join('');

async function show({
  parts = [],
  ...props
}: Partial<ChatComposerProps> & { parts?: Draft } = {}): Promise<void> {
  editor.adopt(parts, 's');
  root.render(<Screen {...props} />);
  await expect.element(field()).toBeVisible();
  await userEvent.click(field());
}

/** Writes as an input method does: it shows its text, then puts in the chosen one. */
async function compose(shown: string[], chosen: string): Promise<void> {
  for (const part of shown) {
    await cdp().send('Input.imeSetComposition', {
      text: part,
      selectionStart: part.length,
      selectionEnd: part.length,
    });
  }
  await cdp().send('Input.insertText', { text: chosen });
}

function paste(
  target: Element,
  { files = [], plain = '', html = '' }: { files?: File[]; plain?: string; html?: string },
): void {
  const clipboardData = new DataTransfer();
  for (const file of files) clipboardData.items.add(file);
  if (plain) clipboardData.setData('text/plain', plain);
  if (html) clipboardData.setData('text/html', html);
  target.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
}

beforeEach(() => {
  activeLocale.set('zh-CN');
  submit.mockReset();
  editor = createDraftEditor();
  bridge = scriptBridge({
    queueState: async () => ({}),
    previewContextStats: async () => ({}),
    listProjectFiles: async () => ['src/main.ts', 'docs/plan.md'],
  });
  root = createRoot(document.body.appendChild(document.createElement('div')));
});
afterEach(() => {
  root.unmount();
  document.body.replaceChildren();
});

it('takes letters and Backspace where nobody else wants them', async () => {
  await show();
  const [button, tree] = ['button', 'div'].map((name) => document.createElement(name));
  document.body.append(button ?? '', tree ?? '');
  Object.assign(tree ?? {}, { role: 'tree', tabIndex: 0 });
  tree?.focus();
  await sendKey('a');
  button?.focus();
  await sendKey(' {ArrowUp}');
  expect([draft(), document.activeElement]).toEqual(['', button]);
  await sendKey('So');
  expect(draft()).toBe('So');
  button?.focus();
  await sendKey('{Backspace}ay');
  expect(draft()).toBe('Say');
});

it('takes a picture along that was pasted right before Enter, and shows that it is coming', async () => {
  let bring = (_: DraftPart[]) => {};
  const upload = new Promise<DraftPart[]>((resolve) => {
    bring = resolve;
  });
  await show({ parts: [text('Look')], onPasteImages: () => upload });
  paste(field().element(), { files: [new File(['x'], 'a.png', { type: 'image/png' })] });
  await sendKey('{Enter}');
  await expect.element(page.getByTestId('composer-arrival')).toHaveTextContent('文件就绪后发送…');
  expect(submit).not.toHaveBeenCalled();
  bring([image('a')]);
  await vi.waitFor(() => expect(submit).toHaveBeenCalledOnce());
  await expect.element(page.getByTestId('composer-arrival')).not.toBeInTheDocument();
});

it('sends what is typed with Enter and starts anew', async () => {
  await show();
  await sendKey('one{Shift>}{Enter}{/Shift}two{Enter}');
  expect(submit.mock.calls).toEqual([['one\ntwo']]);
  await sendKey('next');
  expect(editor.draft.get()).toEqual([text('next')]);
});

it('has the focus when its conversation opens, unless the user is busy elsewhere', async () => {
  const pane = document.body.appendChild(document.createElement('div'));
  const other = document.body.appendChild(document.createElement('input'));
  root.unmount();
  root = createRoot(pane);
  pane.hidden = true;
  root.render(<Screen />);
  other.focus();
  pane.hidden = other.hidden = false;
  await expect.element(field()).toBeVisible();
  await new Promise(requestAnimationFrame);
  expect(document.activeElement).toBe(other);
  // As when its own screen makes way.
  other.hidden = true;
  root.render(<Screen sessionId="t" />);
  await vi.waitFor(() => expect(document.activeElement).toBe(field().element()));
});

describe('input methods', () => {
  it.each([
    ['plain text', [], '你好'],
    ['text with attachments', [image('i')], '[i]你好'],
  ])('compose undisturbed in %s', async (_, parts, expected) => {
    await show({ parts });
    await sendKey('{Control>}{End}{/Control}');
    await compose(['n', 'ni', 'nih'], '你');
    await compose(['h'], '好');
    expect(draft()).toBe(expected);
    field()
      .element()
      .dispatchEvent(
        new KeyboardEvent('keydown', { key: 'Enter', keyCode: 229, bubbles: true, cancelable: true }),
      );
    expect(submit).not.toHaveBeenCalled();
    await sendKey('!');
    expect(draft()).toBe(`${expected}!`);
  });

  it('are not cut when an upload ends while they compose', async () => {
    let finish = (_: DraftPart[]) => {};
    await show({ onPasteImages: () => new Promise((resolve) => (finish = resolve)) });
    await sendKey('ab');
    paste(field().element(), { files: [new File(['x'], 'a.png', { type: 'image/png' })] });
    await cdp().send('Input.imeSetComposition', { text: 'ni', selectionStart: 2, selectionEnd: 2 });
    finish([image('i')]);
    await expect.poll(draft).toBe('ab[i]ni');
    expect(field().element().tagName).toBe('TEXTAREA');
    await cdp().send('Input.insertText', { text: '你' });
    await expect.poll(() => field().element().tagName).toBe('DIV');
    await sendKey('!');
    expect(draft()).toBe('ab[i]你!');
  });

  it('replace a selection that holds attachments', async () => {
    await show({ parts: [text('a'), image('i'), text('b')] });
    await sendKey('{Control>}a{/Control}');
    await compose(['n', 'ni'], '你');
    expect(draft()).toBe('你');
    await sendKey('{Control>}z{/Control}');
    expect(draft()).toBe('a[i]b');
  });
});

describe('attachments', () => {
  const files = [
    new File(['x'], 'a.png', { type: 'image/png' }),
    new File(['y'], 'b.png', { type: 'image/png' }),
  ];

  it('are pasted and dropped at the caret, and typing goes on behind them', async () => {
    const pasted = vi.fn(() => [image('i')]);
    const dropped = vi.fn(async () => [image('k')]);
    await show({ onPasteImages: pasted, onFilesDrop: dropped });
    await sendKey('abcd{ArrowLeft}{ArrowLeft}');
    paste(field().element(), { plain: 'text only' });
    const cells = '<table><td>cells <img src="a.png"><td>of<tr><td>a table</table>';
    paste(field().element(), { plain: 'cells\tof\na table', html: cells, files: files.slice(1) });
    expect(pasted).not.toHaveBeenCalled();
    paste(field().element(), { plain: '/home/me/a.png\n/home/me/b.png', files });
    await expect.element(page.getByTestId('composer-image-token-i')).toBeVisible();
    await sendKey('X');
    expect([draft(), pasted.mock.calls]).toEqual(['ab[i]Xcd', [[files, 0]]]);

    const dataTransfer = new DataTransfer();
    for (const file of files) dataTransfer.items.add(file);
    const region = page.getByTestId('chat-composer');
    const drag = (type: string) =>
      region.element().dispatchEvent(new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true }));
    drag('dragenter');
    await expect.element(region).toHaveAttribute('data-dragover', 'true');
    drag('drop');
    await expect.poll(draft).toBe('ab[i]X[k]cd');
    expect(dropped.mock.calls).toEqual([[files, 2]]);
    await expect.element(region).toHaveAttribute('data-dragover', 'false');
  });

  it('come from Safari with their address', async () => {
    const pasted = vi.fn(() => [image('i')]);
    await show({ onPasteImages: pasted });
    const address = 'https://a.test/cat.png';
    const html = `<meta charset="UTF-8"><a href="/cats"><img alt="A cat" src="${address}"></a>`;
    paste(field().element(), { plain: address, html, files: files.slice(1) });
    expect(pasted).toHaveBeenCalledWith(files.slice(1), 0);
  });

  it.each([
    ['Backspace behind it', '{Control>}{Home}{/Control}{ArrowRight}{ArrowRight}{Backspace}'],
    ['Delete before it', '{Control>}{Home}{/Control}{ArrowRight}{Delete}'],
    ['its own button', null],
  ])('leave by %s, with the caret in their place, and come back', async (_, keys) => {
    await show({
      parts: [text('a'), image('i'), text('b'), image('k')],
    });
    if (keys) await sendKey(keys);
    else await userEvent.click(page.getByTestId('remove-attachment-i'));
    expect(draft()).toBe('ab[k]');
    await sendKey('X');
    expect(draft()).toBe('aXb[k]');
    await sendKey('{Control>}zz{/Control}');
    expect(draft()).toBe('a[i]b[k]');
  });

  it.each([
    ['X', 'a[i]X\nb'],
    ['{Delete}', 'a[i]b'],
    ['{Backspace}', 'a\nb'],
  ])('leave room behind them where a line ends there: %s', async (key, expected) => {
    await show({ parts: [text('a'), image('i'), text('b')] });
    await sendKey('{Control>}{End}{/Control}{ArrowLeft}{Shift>}{Enter}{/Shift}');
    await sendKey(`{ArrowUp}{End}${key}`);
    expect(draft()).toBe(expected);
  });

  it('come from a quote, after which typing goes on at the end', async () => {
    await show();
    await sendKey('see{Tab}');
    editor.adopt([text('see '), image('i'), text('@a.png ')], 's');
    editor.focus();
    await expect.element(page.getByTestId('composer-image-token-i')).toBeVisible();
    await vi.waitFor(() => expect(document.activeElement).toBe(field().element()));
    await sendKey('now');
    expect(draft()).toBe('see [i]@a.png now');
  });

  it('keep lines, pasted text and whole selections, also those that are cut and pasted', async () => {
    await show({ parts: [text('a'), image('i')] });
    await sendKey('{Control>}{End}{/Control}x{Shift>}{Enter}{/Shift}');
    await sendKey('y{Backspace}{Backspace}z');
    expect(draft()).toBe('a[i]xz');
    await userEvent.copy();
    await sendKey('{Control>}a{/Control}');
    await userEvent.cut();
    expect(draft()).toBe('');
    await userEvent.paste();
    expect(draft()).toBe('a[i]xz');
    await userEvent.paste();
    expect(draft()).toBe('a[i]xzaxz');
    // Another conversation can't use the attachment.
    editor.adopt([], 'other');
    await userEvent.paste();
    expect(draft()).toBe('axz');
  });
});

describe('a long text, which the field holds in paragraphs', () => {
  // Some languages part their words by a sign without width.
  const lines = Array.from({ length: 12_000 }, (_, index) => `a\u200bline ${index}\n`).join('');
  const paragraphs = () => [...field().element().querySelectorAll('[data-text-slot]')];
  /** The first line of the second paragraph. */
  const edge = () => (paragraphs()[0]?.textContent?.length ?? 0) + 1;
  const startAtEdge = async () => {
    await show({ parts: [text(lines)] });
    expect(paragraphs().length).toBeGreaterThan(20);
    getSelection()?.collapse(paragraphs()[1]?.firstChild ?? null, 0);
  };

  it('is edited across their edges', async () => {
    await startAtEdge();
    const before = lines.slice(0, edge() - 2);
    const behind = lines.slice(edge());
    await sendKey('{Backspace}{Backspace}X{Shift>}{Enter}{/Shift}Y');
    expect(draft()).toBe(`${before}X\nY${behind}`);
    await sendKey('{ArrowLeft}{ArrowLeft}Z{Delete}');
    expect(draft()).toBe(`${before}XZY${behind}`);
    await sendKey('{Control>}a{/Control}short');
    expect([draft(), field().element().tagName]).toEqual(['short', 'TEXTAREA']);
    await sendKey('{Control>}z{/Control}');
    expect(draft()).toBe(`${before}XZY${behind}`);
  });

  it.each([
    ['{ArrowLeft}', (at: number) => at - 1],
    ['{ArrowUp}', (at: number) => lines.lastIndexOf('\n', at - 2) + 1],
    ['{ArrowUp}{ArrowDown}', (at: number) => at],
    ['{Control>}{End}{/Control}', () => lines.length],
    ['{Control>}{End}{/Control}{ArrowLeft}', () => lines.length - 1],
  ])('is walked through by %s as in a text area', async (keys, target) => {
    await startAtEdge();
    const place = target(edge());
    await sendKey(`${keys}X`);
    expect([draft().length, draft().indexOf('X')]).toEqual([lines.length + 1, place]);
  });

  it('takes each kind of line break that is pasted', async () => {
    await show();
    const dataTransfer = new DataTransfer();
    dataTransfer.setData('text/plain', `one\rtwo\r\n${lines}`);
    const paste = { inputType: 'insertFromPaste', dataTransfer, bubbles: true, cancelable: true };
    field().element().dispatchEvent(new InputEvent('beforeinput', paste));
    expect(draft()).toBe(`one\ntwo\n${lines}`);
  });

  it('is replaced as a whole by an input method', async () => {
    await startAtEdge();
    await sendKey('{Control>}a{/Control}');
    await compose(['n', 'ni'], '你');
    expect(draft().slice(0, 9)).toBe('你');
  });
});

describe('menus', () => {
  it('run a command by keyboard and leave the focus in the text', async () => {
    const queue = vi.fn();
    await show({ onQueue: queue, canQueue: true });
    await sendKey('hello /qu');
    await expect
      .element(page.getByTestId('composer-slash-item-command-queue'))
      .toHaveAttribute('aria-selected', 'true');
    await sendKey('{Enter}');
    expect([draft(), submit.mock.calls]).toEqual(['hello', []]);
    await sendKey('!{Enter}');
    expect([draft(), queue.mock.calls.length, submit.mock.calls]).toEqual(['hello!', 1, []]);
  });

  it('mention a file among attachments', async () => {
    await show({ parts: [text('see '), image('i')] });
    await userEvent.click(page.getByTestId('composer-mention-button'));
    await expect.element(page.getByTestId('file-reference-mention-menu')).toBeVisible();
    await expect.element(page.getByRole('option').first()).toHaveTextContent('main.tssrc');
    await sendKey('{ArrowDown}{Enter}now');
    expect(draft()).toBe('see [i]@docs/plan.md now');
  });
});

it('ends a recording that is out of sight, keeps what was said, and has the user write on', async () => {
  bridge = scriptBridge({
    checkMicrophonePermission: async () => ({ status: 'granted', canRecord: true }),
    getSpeechEngineStatus: async () => ({ ready: true, engine: '', modelPath: '', isOfflineOnly: true }),
  });
  const stopRecording = vi.fn();
  const voice = createVoiceInput(
    async () => ({ recordingId: 'r', stop: stopRecording, cancel() {} }),
    () => ({ expect() {}, take() {} }),
  );
  const onEnd = vi.fn();
  root.render(<VoiceRecordingPanel voice={voice} onEnd={onEnd} />);
  voice.toggle();
  await expect.element(page.getByTestId('voice-done-button')).toBeEnabled();
  document.body.style.display = 'none';
  await expect.poll(() => stopRecording.mock.calls.length).toBe(1);
  document.body.style.display = '';
  await userEvent.click(page.getByTestId('voice-cancel-button'));
  await expect.poll(() => onEnd.mock.calls.length).toBe(1);
});

it.each([120, 400])('has "Done" where the microphone stood, in a composer %i pixels wide', async (width) => {
  bridge = scriptBridge({ checkMicrophonePermission: () => new Promise(() => {}) });
  const screen = document.body.lastElementChild;
  screen?.setAttribute('style', `position: fixed; bottom: 0; width: ${width}px`);
  await show();
  const placeOf = (id: string) => page.getByTestId(id).element().getBoundingClientRect().toJSON();
  const microphone = placeOf('voice-input-button');
  await userEvent.click(page.getByTestId('voice-input-button'));
  await expect.element(page.getByTestId('voice-recording-panel')).toBeVisible();
  expect(placeOf('voice-done-button')).toEqual(microphone);
});

it('sends words that are still being written down into an empty field', async () => {
  const host = { draft: editor, canSend: false, onSubmit: submit };
  const composer = createComposer(host);
  root.render(<SendButton host={host} composer={composer} />);
  await expect.element(page.getByTestId('composer-send-button')).toBeDisabled();
  composer.voice.state.set('processing');
  await expect.element(page.getByTestId('composer-send-button')).toBeEnabled();
  root.render(<SendButton host={{ ...host, isStreaming: true, onStop() {} }} composer={composer} />);
  await expect.element(page.getByTestId('composer-stop-button')).toBeEnabled();
});

it('still knows of a waiting message when another tab has stood in its place', async () => {
  let bring = (_: DraftPart[]) => {};
  const upload = new Promise<DraftPart[]>((resolve) => {
    bring = resolve;
  });
  const host = { draft: editor, onSubmit: submit, onPasteImages: () => upload };
  const before = createComposer(host);
  before.pasteFiles([new File([], 'a.gif')]);
  before.submit();
  expect(createComposer(host).pressKey({ key: 'Escape', shiftKey: false, altKey: false })).toBe(true);
  bring([image('a')]);
  await expect.poll(draft).toBe('[a]');
  await new Promise((resolve) => setTimeout(resolve));
  expect(submit).not.toHaveBeenCalled();
});

it('steers while typing and stops with Escape', async () => {
  const [steer, stop] = [vi.fn(), vi.fn()];
  await show({ isStreaming: true, canSend: false, onSteer: steer, onStop: stop });
  await expect.element(page.getByTestId('composer-stop-button')).toHaveAccessibleName('停止');
  root.render(<Screen isStreaming onSteer={steer} onStop={stop} />);
  await expect.element(page.getByTestId('composer-send-button')).toHaveAccessibleName('引导');
  await sendKey('x{Enter}{Escape}');
  expect([steer.mock.calls.length, stop.mock.calls.length, submit.mock.calls.length]).toEqual([1, 1, 0]);
});

it('shows the queue of its session, counts it, and lets it be edited by keyboard', async () => {
  const count = vi.fn();
  let items = ['first', 'second'].map((id, position) => ({
    queueItemId: id,
    status: 'pending',
    position,
    content: `${id}\nline`,
  }));
  bridge = scriptBridge({
    previewContextStats: async () => ({}),
    queueState: async () => ({ sessionId: 's', items }),
    async queueCancel({ queueItemId }) {
      items = items.filter((item) => item.queueItemId !== queueItemId);
      return { queueItemId, status: 'cancelled' };
    },
  });
  await show({ queueEnabled: true, onQueueCountChange: count });
  bridge.push('onQueueUpdated', { sessionId: 's', projectId: 'p', items, frozen: true });
  await expect.element(page.getByTestId('pending-queue-tray')).toHaveTextContent('继续发送');
  expect(count.mock.lastCall).toEqual([2]);
  await userEvent.click(page.getByTestId('pending-queue-edit-second'));
  await vi.waitFor(() => expect(document.activeElement).toHaveProperty('value', 'second\nline'));
  await sendKey(', and more{Escape}');
  await userEvent.click(page.getByTestId('btn-discard-changes'));
  await expect.element(page.getByTestId('pending-queue-item-second')).toHaveTextContent('second');

  // Whoever deletes goes on with the next one, and then in the text field.
  for (const [deleted, focused] of [
    ['second', 'pending-queue-cancel-first'],
    ['first', 'composer-textarea'],
  ] as const) {
    await userEvent.click(page.getByTestId(`pending-queue-cancel-${deleted}`));
    await expect.element(page.getByTestId(focused)).toHaveFocus();
  }
});

it('picks a model by search', async () => {
  const select = vi.fn();
  const primaries = [
    { id: 'g', name: 'Fast', providerInstanceId: 'openai', modelId: 'gpt-5' },
    { name: 'Draft' },
  ];
  await show({ onSelectModel: select, primaries });
  await userEvent.click(page.getByTestId('model-select-trigger'));
  await expect.element(page.getByTestId('model-select-search-input')).toHaveFocus();
  await sendKey('fast gpt 5{Enter}');
  expect(select.mock.calls).toEqual([[{ kind: 'group', groupId: 'g', groupName: 'Fast' }]]);
  await expect.element(page.getByTestId('model-select-menu')).not.toBeInTheDocument();

  // The search is still there.
  const models = Array.from({ length: 300 }, (_, index) => `m${index}`);
  const present = { kind: 'pair', providerName: 'Local', modelId: 'm200' } as const;
  const offered = provider({ name: 'Local', models });
  await show({
    ...{ onSelectModel: select, primaries, modelChoice: present },
    availableProviders: offered && [offered],
  });
  await userEvent.click(page.getByTestId('model-select-trigger'));
  await expect.element(page.getByTestId('model-select-search-input')).toHaveValue('fast gpt 5');
  await userEvent.clear(page.getByTestId('model-select-search-input'));
  await sendKey('{Escape}');

  // Enter alone changes nothing, however far down the present model stands.
  await userEvent.click(page.getByTestId('model-select-trigger'));
  await expect.element(page.getByTestId('model-item-Local-m200')).toBeInViewport();
  await sendKey('{Enter}');
  expect(select.mock.lastCall).toEqual([present]);
});

it('does not draw the toolbar again for a key', async () => {
  const readName = vi.fn();
  const names = new Proxy({}, { get: readName });
  await show({ providerDisplayNames: names, effectiveProvider: 'openai', effectiveModelId: 'gpt-5' });
  const reads = readName.mock.calls.length;
  await sendKey('typing');
  expect([reads > 0, readName.mock.calls.length]).toEqual([true, reads]);
});
