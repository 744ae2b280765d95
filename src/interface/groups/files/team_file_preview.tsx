/*
 * Shows one file in the form that suits its kind, or a fallback that tells why it can't. The file
 * arrives loaded, as a text or a blob URL, and View takes the first form that fits, so the order
 * of its checks matters. Films and recordings are settled by trial: a failure in the player
 * renders View again and leads on to the next form. Code and Markdown source are cut into pieces
 * that the browser can skip while they're out of view, and copying joins the pieces again.
 */
import { Check, Copy, ImageOff, Music } from 'lucide-react';
import { type ClipboardEvent, Fragment, type ReactNode, type SyntheticEvent, useMemo, useState } from 'react';
import type { TeamWorkspaceEntry } from '../../../shared/api/team_file_records';
import { limitText } from '../../../shared/limited_text';
import { Button } from '../../design/button';
import { ChoiceButtons } from '../../design/choice_buttons';
import { LoadingLine } from '../../design/loading_line';
import { mergeClasses } from '../../design/merge_classes';
import { ErrorLine } from '../../design/message_lines';
import { notify } from '../../design/notify';
import { isRepeatedClick } from '../../design/repeated_click';
import { isBlackDrawing } from '../../resources/images/black_drawing';
import { ImagePreviewDialog } from '../../resources/images/image_preview_dialog';
import { hasPdfViewer } from '../../resources/pdf_viewer';
import { selectedPart } from '../../rich_content/copying/selected_part';
import { KeptText } from '../../rich_content/kept_text';
import { withFieldsAsCode } from '../../rich_content/markdown/file_fields';
import { Markdown } from '../../rich_content/markdown/markdown';
import { ProjectResourceScopeProvider } from '../../rich_content/project_resource_scope';
import { useCopy } from '../../stores/use_copy';
import { showControls } from '../../texts/visible_controls';
import { fieldKeys } from '../field_keys';
import { EntryIcon } from './entry_icon';
import { fileKindOf, isTooLarge } from './file_kinds';
import type { FilePreviewState } from './file_preview_store';
import { useFilesTexts } from './files_texts';
import { parentFolderOf } from './workspace_tree';

interface TeamFilePreviewProps extends FilePreviewState {
  entry: TeamWorkspaceEntry;
  teamId: string;
  spaceId: string | null;
  onRetry(): void;
  onReveal(): void;
}

const Centred = ({ children }: { children: ReactNode }) => (
  <div className="m-auto flex max-w-compact flex-col items-center gap-card-gap p-panel text-center text-muted-foreground text-sm">
    {children}
  </div>
);

function Picture({ name, blobUrl }: { name: string; blobUrl: string }) {
  const texts = useFilesTexts();
  const [isZoomed, setZoomed] = useState(false);
  const [size, setSize] = useState<{ width: number; height: number } | null>(null);
  const [isBlack, setBlack] = useState(false);
  // Holds the URL that failed and not just a flag, so another blobUrl gets its own try without a
  // reset.
  const [brokenUrl, setBrokenUrl] = useState('');
  if (brokenUrl === blobUrl) {
    return (
      <Centred>
        <ImageOff aria-hidden strokeWidth={1.5} className="size-icon-xl" />
        <span className="break-all text-foreground">{name}</span>
        <p role="status">{texts.noPreview}</p>
      </Centred>
    );
  }
  // The enlarged view covers the picture as soon as it opens, so the second click of a double
  // click lands on it. isRepeatedClick keeps that click from closing it again at once.
  return (
    <div className="flex min-h-none flex-1 flex-col items-center gap-item-gap p-panel">
      <button
        type="button"
        data-testid="team-files-preview-image"
        aria-label={texts.zoom(name)}
        onClick={() => setZoomed(true)}
        className="flex min-h-none w-full flex-1 cursor-zoom-in items-center justify-center rounded-lg outline-none focus-visible:ring-2 focus-visible:ring-ring"
      >
        <img
          src={blobUrl}
          alt={name}
          onLoad={({ currentTarget }) => {
            // A picture may load with a natural width of 0. The line below then keeps its reading
            // text and doesn't claim a size of 0.
            setSize({ width: currentTarget.naturalWidth, height: currentTarget.naturalHeight });
            // Found once, on the small picture, and used for both: there the white ground comes
            // only in the dark theme, in the enlarged view always.
            setBlack(isBlackDrawing(currentTarget));
          }}
          onError={() => setBrokenUrl(blobUrl)}
          className={mergeClasses(
            'max-h-full max-w-full rounded-md object-contain shadow-sm',
            isBlack && 'dark:bg-white',
          )}
        />
      </button>
      <span
        data-testid="team-files-preview-resolution"
        className="text-muted-foreground text-xs tabular-nums"
      >
        {size && size.width > 0 ? `${size.width} × ${size.height} px` : texts.readingSize}
      </span>
      {isZoomed && (
        <button
          type="button"
          // biome-ignore lint/a11y/noAutofocus: so that Escape closes it
          autoFocus
          data-testid="team-files-preview-zoom"
          aria-label={texts.closeZoom}
          onClick={(event) => isRepeatedClick(event) || setZoomed(false)}
          onKeyDown={fieldKeys({ onEscape: () => setZoomed(false) })}
          className="fixed inset-0 z-modal flex cursor-zoom-out items-center justify-center bg-overlay/strong p-layout-pad outline-none"
        >
          <img
            src={blobUrl}
            alt={name}
            className={mergeClasses('max-h-full max-w-full object-contain', isBlack && 'bg-white')}
          />
        </button>
      )}
    </div>
  );
}

/** A longer line is data, and goes on in the next row. */
const LONGEST_ROW = 10_000;
/** As much as the page lays out at a time. */
const ROWS_IN_PIECE = 500;
/**
 * Ends a piece early when its rows are long. It's checked after a row is added, so a piece may run
 * over by a row: a first line of 2 letters and five rows of 10,000 make 50,002, and the piece ends
 * there.
 */
const LETTERS_IN_PIECE = 50_000;
/**
 * In pixels, and has to agree with the leading-5 of the text. A full piece of 500 rows is reckoned
 * at 10,000 pixels before it's laid out; with a wrong height the scrollbar would jump as pieces
 * come into view.
 */
const ROW_HEIGHT = 20;

interface NumberedPiece {
  /**
   * One for each row, blank where the row goes on with the line above.
   */
  numbers: readonly string[];
  /** Together they are the text. Each begins a row, the first of them a line that may be longer than a row. */
  texts: readonly string[];
}

/**
 * Goes through the text row by row and loses nothing: all the texts joined are the text again,
 * which copying relies on. For example, "a\nb\n" gives one piece with the numbers 1, 2 and 3 and
 * the single text "a\nb\n". An empty text gives no pieces.
 */
function divideLines(text: string): readonly NumberedPiece[] {
  const pieces: NumberedPiece[] = [];
  let numbers: string[] = [];
  let texts: string[] = [];
  let [pieceStart, textStart, lineCount] = [0, 0, 0];
  // Adds what is left since textStart as the last text and starts afresh from end. The check on
  // numbers matters when the text stops just where a piece did: the last call then adds nothing.
  const endPiece = (end: number) => {
    if (numbers.length > 0) pieces.push({ numbers, texts: [...texts, text.slice(textStart, end)] });
    [numbers, texts, pieceStart, textStart] = [[], [], end, end];
  };
  let isNewLine = true;
  for (let start = 0; start < text.length; ) {
    const feed = text.indexOf('\n', start);
    const lineEnd = feed === -1 ? text.length : feed + 1;
    // The line feed doesn't count, so a line of exactly 10,000 letters stays in one row.
    const isLong = (feed === -1 ? lineEnd : feed) - start > LONGEST_ROW;
    // The next row starts where the part kept by limitText stops, so that part must not be empty,
    // or the loop would stand still.
    const end = isLong ? start + limitText(text.slice(start, lineEnd), LONGEST_ROW).length : lineEnd;
    // Only a row that goes on with a line begins a new text, since other rows are already parted
    // by their line feed. At the start of a piece there is nothing to split off yet, as start
    // equals textStart.
    if (!isNewLine && start > textStart) {
      texts.push(text.slice(textStart, start));
      textStart = start;
    }
    numbers.push(isNewLine ? String(++lineCount) : '');
    isNewLine = end === lineEnd;
    start = end;
    if (numbers.length === ROWS_IN_PIECE || end - pieceStart > LETTERS_IN_PIECE) endPiece(end);
  }
  // A last line feed opens one more line, which is empty but gets a number. If a piece has just
  // ended there, that number makes a piece of its own.
  if (text.endsWith('\n')) numbers.push(String(lineCount + 1));
  endPiece(text.length);
  return pieces;
}

/** Whoever copies a line that goes on in the next row gets it as one. */
function copySelected(event: ClipboardEvent<HTMLElement>): void {
  const selection = getSelection();
  // With nothing selected the browser goes on as usual. This also covers a selection without a
  // range, for which getRangeAt would throw.
  if (!selection || selection.isCollapsed) return;
  const range = selection.getRangeAt(0);
  // Takes the text columns and passes over the numbers. The breaks between rows are br elements,
  // which hold no text, so they drop out of the string, and the pieces are joined with nothing
  // between them.
  const texts = [...event.currentTarget.querySelectorAll('pre:not([aria-hidden])')].map((piece) =>
    range.intersectsNode(piece) ? String(selectedPart(piece, range)) : '',
  );
  event.clipboardData.setData('text/plain', texts.join(''));
  // Without this the browser would copy the selection in its own way and drop the data set above.
  event.preventDefault();
}

/** A text as it stands, with its lines numbered. What is out of view isn't laid out. */
function NumberedText({ text, testid }: { text: string; testid: string }) {
  const pieces = useMemo(() => divideLines(text), [text]);
  // Each piece has its own column of numbers, so one width is set for all, from the last and
  // longest number: 1234 gives 4ch. Rows without a number are skipped, and a text without pieces
  // counts as one digit.
  const digits = pieces.at(-1)?.numbers.findLast(Boolean)?.length ?? 1;
  // Numbers and text are two columns side by side, which match only while both have the same rows
  // and line height. So the text must not wrap by itself; long lines are broken by the br elements
  // alone.
  return (
    <div
      data-testid={testid}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: long texts are scrolled by keyboard too
      tabIndex={0}
      onCopy={copySelected}
      className="min-h-none flex-1 overflow-auto bg-card font-mono text-xs leading-5 outline-none focus-visible:ring-2 focus-visible:ring-ring focus-visible:ring-inset"
    >
      <KeptText text={text} className="flex min-h-full w-max min-w-full flex-col">
        {pieces.map(({ numbers, texts }, index) => (
          <div
            key={index}
            className="group flex [content-visibility:auto] last:flex-1"
            style={{ containIntrinsicHeight: numbers.length * ROW_HEIGHT }}
          >
            <pre
              aria-hidden
              className="sticky left-0 shrink-0 select-none border-border-subtle border-r bg-card px-item-gap text-right text-muted-foreground group-first:pt-item-gap group-last:pb-item-gap"
              style={{ minWidth: `calc(${digits}ch + 2 * var(--spacing-item-gap))` }}
            >
              {numbers.join('\n')}
            </pre>
            <pre className="select-text px-card-compact group-first:pt-item-gap group-last:pb-item-gap">
              {texts.map((rows, row) => (
                <Fragment key={row}>
                  {row > 0 && <br />}
                  {rows}
                </Fragment>
              ))}
            </pre>
          </div>
        ))}
      </KeptText>
    </div>
  );
}

const Bar = ({ children }: { children: ReactNode }) => (
  <div className="flex shrink-0 items-center gap-item-gap border-border-subtle border-b px-panel py-stack text-muted-foreground text-xs">
    {children}
  </div>
);

function CodeView({ name, text }: { name: string; text: string }) {
  const texts = useFilesTexts();
  const { copied, copy } = useCopy(() => notify.error(texts.copyFailed));
  const Icon = copied ? Check : Copy;
  // The button copies the text as it came, not the form that showControls makes of it for the
  // rows.
  return (
    <>
      <Bar>
        <span className="min-w-none flex-1 truncate">{texts.readOnly(name)}</span>
        <Button variant="ghost" size="xs" testid="team-files-copy-code" onClick={() => copy('text', text)}>
          <Icon aria-hidden />
          {copied ? texts.copied : texts.copyAll}
        </Button>
      </Bar>
      <NumberedText text={showControls(text)} testid="team-files-code-body" />
    </>
  );
}

function MarkdownView({ text }: { text: string }) {
  const texts = useFilesTexts();
  // Any value but 'source' shows the rendered text.
  const [mode, setMode] = useState('preview');
  return (
    <>
      <Bar>
        <ChoiceButtons
          label={texts.preview}
          choices={[
            { key: 'preview', text: texts.preview, testId: 'team-files-markdown-preview' },
            { key: 'source', text: texts.source, testId: 'team-files-markdown-source' },
          ]}
          chosen={mode}
          onChoose={setMode}
        />
      </Bar>
      {mode === 'source' ? (
        <NumberedText text={showControls(text)} testid="team-files-markdown-code" />
      ) : (
        <div
          data-testid="team-files-markdown-body"
          className="min-h-none flex-1 select-text overflow-y-auto px-layout-pad py-panel"
        >
          <ImagePreviewDialog>
            <KeptText text={text}>
              <Markdown source={withFieldsAsCode(text)} className="mx-auto max-w-prose" />
            </KeptText>
          </ImagePreviewDialog>
        </div>
      )}
    </>
  );
}

function View({
  entry,
  isLoading,
  error,
  isRefused,
  blobUrl,
  text,
  onRetry,
  onReveal,
}: TeamFilePreviewProps) {
  const texts = useFilesTexts();
  /** What the browser can play of a film or recording, where that isn't all. */
  const [played, setPlayed] = useState<{ blobUrl: string; part: 'sound' | 'nothing' } | null>(null);
  // What was found holds only for the URL it was found with, so a file loaded anew under another
  // URL gets a new try.
  const playedPart = played?.blobUrl === blobUrl ? played.part : 'all';
  const noteFailure = ({ currentTarget }: SyntheticEvent<HTMLMediaElement>) => {
    // An error after the playback has moved on leaves the player standing. Only a failure at the
    // very start counts as a file that can't be played.
    if (currentTarget.currentTime === 0) setPlayed({ blobUrl, part: 'nothing' });
  };
  const { name = '', sizeBytes } = entry;
  const kind = fileKindOf(entry);
  const isBig = isRefused || isTooLarge(kind, sizeBytes);
  // The hooks stand above this line, as they have to run on every render, even one that returns
  // early.
  if (isLoading) return <LoadingLine>{texts.readingFile(name)}</LoadingLine>;
  if (error) {
    return (
      <Centred>
        <ErrorLine>
          <span className="flex flex-col items-start gap-stack text-left">
            <span className="font-medium">{texts.noPreview}</span>
            {error}
          </span>
        </ErrorLine>
        <Button variant="outline" size="sm" testid="team-files-preview-retry" onClick={onRetry}>
          {texts.retry}
        </Button>
      </Centred>
    );
  }
  if (kind === 'markdown' && !isBig) return <MarkdownView text={text} />;
  // A text that has arrived is shown whatever the kind, and a binary file of 0 bytes is shown as
  // an empty text. One that is too large passes on to the checks below.
  const isText = kind === 'code' || text !== '' || (kind === 'binary' && sizeBytes === 0);
  if (isText && !isBig) return <CodeView name={name} text={text} />;
  if (blobUrl && kind === 'image') return <Picture name={name} blobUrl={blobUrl} />;
  // When the metadata gives a width of 0 there is no picture to show, and 'sound' leads past this
  // player to the next one. An error at the start sets 'nothing' and leads past both.
  if (blobUrl && kind === 'video' && playedPart === 'all') {
    return (
      // biome-ignore lint/a11y/useMediaCaption: the file is as its author made it
      <video
        controls
        preload="metadata"
        src={blobUrl}
        onLoadedMetadata={({ currentTarget }) =>
          currentTarget.videoWidth === 0 && setPlayed({ blobUrl, part: 'sound' })
        }
        onError={noteFailure}
        data-testid="team-files-preview-video"
        className="m-auto max-h-full max-w-full p-panel"
      />
    );
  }
  // Takes recordings, and films of which only the sound is left. If this player fails at the start
  // too, the fallback is what remains.
  if (blobUrl && (kind === 'audio' || kind === 'video') && playedPart !== 'nothing') {
    return (
      <Centred>
        <Music aria-hidden strokeWidth={1.5} className="size-icon-xl" />
        <span className="break-all text-foreground">{name}</span>
        {/* biome-ignore lint/a11y/useMediaCaption: the file is as its author made it */}
        <audio
          controls
          preload="metadata"
          src={blobUrl}
          onError={noteFailure}
          data-testid="team-files-preview-audio"
        />
        {kind === 'video' && <p role="status">{texts.onlySound}</p>}
      </Centred>
    );
  }
  // Where the browser has no viewer, the file goes on to the fallback, whose button reveals it.
  if (blobUrl && kind === 'pdf' && hasPdfViewer()) {
    return (
      <iframe
        title={name}
        src={blobUrl}
        data-testid="team-files-preview-pdf"
        className="min-h-none w-full flex-1 border-0"
      />
    );
  }
  // Only used when isBig holds. A refusal comes first since it applies to any kind. A PDF within
  // the limit but without a viewer gets the unsupported text instead.
  const tooLargeText = isRefused
    ? texts.fileTooLarge
    : kind === 'pdf'
      ? texts.pdfTooLarge
      : texts.textTooLarge;
  return (
    <div data-testid="team-files-preview-fallback" className="contents">
      <Centred>
        <EntryIcon entry={entry} className="size-icon-xl" />
        <span className="break-all font-medium text-foreground">{name}</span>
        <p className="leading-relaxed">{isBig ? tooLargeText : texts.unsupported}</p>
        <Button variant="outline" size="sm" testid="team-files-preview-reveal-fallback" onClick={onReveal}>
          {texts.reveal}
        </Button>
      </Centred>
    </div>
  );
}

/** A file of the shared folder as far as it can be shown here. */
export function TeamFilePreview(props: TeamFilePreviewProps) {
  const { entry, teamId, spaceId } = props;
  // Kept as one object between renders, since a new context value would render again whatever
  // reads it. A null spaceId or an empty folder leaves its key out altogether.
  const scope = useMemo(() => {
    // Links and pictures in a text lead on from the folder in which it lies.
    const baseDir = parentFolderOf(entry.path);
    return { projectId: teamId, ...(spaceId && { spaceId }), ...(baseDir && { baseDir }) };
  }, [teamId, spaceId, entry.path]);
  // View is keyed by the path, so another file starts with fresh state: an enlarged picture, the
  // choice of Markdown source or a failed player doesn't carry over.
  return (
    <ProjectResourceScopeProvider value={scope}>
      <div
        data-testid="team-files-preview"
        data-kind={fileKindOf(entry)}
        className="flex min-h-none flex-1 flex-col overflow-hidden"
      >
        <View key={entry.path} {...props} />
      </div>
    </ProjectResourceScopeProvider>
  );
}
