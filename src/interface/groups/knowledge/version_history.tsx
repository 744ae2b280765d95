/*
 * Lists the versions of a document, newest first, and compares the chosen one with the next older
 * one. The choice is kept as a version number and looked up again in the sorted list at each
 * render; its neighbour in that list becomes the base of the comparison. The comparison turns both
 * texts into rows, counts them, joins them for drawing and scrolls to the first change. Rolling
 * back, closing and opening a goal are left to the parent.
 */
import { useStore } from '@nanostores/react';
import { History, X } from 'lucide-react';
import { useMemo, useState } from 'react';
import type { TeamKnowledgeDoc, TeamKnowledgeVersion } from '../../../shared/api/team_knowledge_records';
import { Badge } from '../../design/badge';
import { Button } from '../../design/button';
import { mergeClasses } from '../../design/merge_classes';
import { ErrorLine } from '../../design/message_lines';
import { AsWritten } from '../../rich_content/as_written';
import { appLocale } from '../../texts/active_locale';
import { type KnowledgeTexts, useKnowledgeTexts } from './knowledge_texts';
import { originText, originVariant, readKind, readLoadMode } from './knowledge_words';
import { countDiffChanges, type DiffRow, diffLines, joinRows } from './line_diff';

/**
 * Turns 7 into "07", and leaves two digits as they are.
 */
const pad = (value: number) => String(value).padStart(2, '0');

/** As much of the date as today leaves open; empty when there is no such time. */
function formatVersionTime(unixMs: number | undefined, now = new Date()): string {
  // A missing time becomes NaN and so an invalid date, which the next line answers with an empty
  // text. Zero is a real time and is kept, as ?? replaces only null and undefined.
  const time = new Date(unixMs ?? Number.NaN);
  if (Number.isNaN(time.getTime())) return '';
  // Hours, day and month are those of the reader's time zone, and so is the comparison with today.
  const clock = `${pad(time.getHours())}:${pad(time.getMinutes())}`;
  // getMonth counts from 0: March gives 2, and becomes "03".
  const day = `${pad(time.getMonth() + 1)}/${pad(time.getDate())}`;
  // Compares calendar days, not hours passed: shortly after midnight, a version from an hour ago
  // already gets its date. Five past nine reads "09:05" today, has month and day before it within
  // this year, and the year as well for any other.
  if (time.toDateString() === now.toDateString()) return clock;
  const year = String(time.getFullYear()).padStart(4, '0');
  return time.getFullYear() === now.getFullYear() ? `${day} ${clock}` : `${year}/${day} ${clock}`;
}

/** With some of what stands before it, whose height the page learns only when that comes into view. */
function scrollToFirstChange(list: HTMLElement | null): void {
  // Finds the first added or removed row in page order. React also calls a ref with null when the
  // element goes, and a text without changes has no such row; both end here.
  const change = list?.querySelector('[data-diff-kind]:not([data-diff-kind="equal"])');
  if (!list || !change) return;
  // Counts the scrolls: one at once and two in the following frames. Each measures anew, because
  // the rows that have come into view may have taken another height.
  let frames = 3;
  // Puts the change a quarter of the way down the list. With a list 400 high and the change 900
  // below its top, it scrolls by 900 - 100 = 800; the change then stands at 100, and the next pass
  // adds 0 unless heights have moved.
  const scroll = () => {
    const below = change.getBoundingClientRect().top - list.getBoundingClientRect().top;
    list.scrollTop += below - list.clientHeight / 4;
    frames -= 1;
    if (frames > 0) requestAnimationFrame(scroll);
  };
  scroll();
}

/**
 * "satisfies" makes a kind of row without a look a type error, so a new kind has to be added here
 * too.
 */
const ROW_LOOKS = {
  equal: { sign: ' ', look: 'text-muted-foreground' },
  add: { sign: '+', look: 'bg-success/wash text-foreground' },
  remove: { sign: '-', look: 'bg-destructive/wash text-foreground' },
} as const satisfies Record<DiffRow['kind'], object>;

/**
 * Names what changed besides the content, in the order title, kind, load mode, trigger. Of the
 * trigger it says only that it changed, while the others give the old and the new value.
 */
function describeChanges(
  from: TeamKnowledgeVersion,
  to: TeamKnowledgeVersion,
  texts: KnowledgeTexts,
): string[] {
  // A missing title or trigger counts as empty, so a version without the field and one with an
  // empty text do not differ.
  const { title: oldTitle = '', triggerSummary: oldTrigger = '' } = from;
  const { title = '', triggerSummary = '' } = to;
  // Kind and load mode are compared by the words the user sees, so two stored values that read the
  // same make no line that says "from X to X".
  const kindOf = ({ kind }: TeamKnowledgeVersion) => texts.kindBadges[readKind(kind)];
  const modeOf = ({ loadMode }: TeamKnowledgeVersion) => texts.loadBadges[readLoadMode(loadMode)];
  // A comparison without a difference leaves false in the list, and the filter takes it out.
  return [
    title !== oldTitle && texts.changedTitle(oldTitle, title),
    kindOf(from) !== kindOf(to) && texts.changedKind(kindOf(from), kindOf(to)),
    modeOf(from) !== modeOf(to) && texts.changedLoadMode(modeOf(from), modeOf(to)),
    triggerSummary !== oldTrigger && texts.changedTrigger,
  ].filter((line) => line !== false);
}

/**
 * The oldest version has no previous one, and is then shown as wholly new.
 */
interface VersionDiffProps {
  version: TeamKnowledgeVersion;
  /** The one before it. */
  previous?: TeamKnowledgeVersion;
}

/**
 * Both the numbers and the drawn rows come from the same comparison, so they can't disagree.
 */
function VersionDiff({ version, previous }: VersionDiffProps) {
  const texts = useKnowledgeTexts();
  // Comparing long texts is costly, so it is done again only when one of the two contents changes,
  // not at each render of the list. Without a previous version the old side is empty: a first text
  // of two lines gives two added rows, +2 and -0.
  const rows = useMemo(
    () => diffLines(previous?.contentMd ?? '', version.contentMd ?? ''),
    [previous?.contentMd, version.contentMd],
  );
  // Counts the single rows, before joinRows. In a long text three added lines in a row are drawn
  // as one block but must still count as 3.
  const { added, removed } = countDiffChanges(rows);
  // A first version has nothing to be compared with, so the list of other changes stays empty.
  const changes = previous ? describeChanges(previous, version, texts) : [];
  // The key on the scrolling box makes a new element for each version, so the ref runs again and
  // finds that version's first change; without it the old scroll position would remain. A row's
  // index can serve as its key because rows hold no state. An empty line is drawn as a space to
  // keep its height.
  return (
    <section data-testid="knowledge-version-diff" className="flex min-h-none flex-1 flex-col gap-item-gap">
      <div className="flex items-baseline gap-item-gap text-xs">
        <h4 className="min-w-none flex-1 font-medium">
          {previous ? texts.compared(previous.version, version.version) : texts.firstVersion(version.version)}
        </h4>
        <span className="font-mono text-success-foreground-aa">+{added}</span>
        <span className="font-mono text-destructive-text">-{removed}</span>
      </div>
      {changes.length > 0 && (
        <ul className="list-disc pl-panel text-muted-foreground text-xs leading-relaxed">
          {changes.map((line) => (
            <li key={line}>{line}</li>
          ))}
        </ul>
      )}
      {rows.length === 0 ? (
        <p className="text-muted-foreground text-xs">{texts.unchanged}</p>
      ) : (
        <div
          key={version.version}
          ref={scrollToFirstChange}
          className="max-h-dialog-list min-h-editor-sm flex-1 select-text overflow-auto rounded-lg border border-border-subtle bg-card py-stack font-mono text-2xs leading-relaxed"
        >
          {joinRows(rows).map(({ kind, text }, index) => (
            <div
              key={index}
              data-diff-kind={kind}
              className={mergeClasses('flex px-item-gap', ROW_LOOKS[kind].look)}
            >
              <span aria-hidden className="w-3 shrink-0 select-none">
                {ROW_LOOKS[kind].sign}
              </span>
              <span className="min-w-none flex-1 whitespace-pre-wrap break-all">
                <AsWritten text={text || ' '} />
              </span>
            </div>
          ))}
        </div>
      )}
    </section>
  );
}

/**
 * The versions may come in any order, as they are sorted here. The parent also decides what a
 * rollback does to unsaved text; this part only names the version.
 */
interface KnowledgeVersionHistoryProps {
  doc: TeamKnowledgeDoc;
  versions: readonly TeamKnowledgeVersion[];
  isBusy: boolean;
  error: string;
  onRollback(version: number): void;
  onClose(): void;
  onOpenGoal(goalId: string): void;
}

/** Every version of a document, compared with the one before it. */
export function KnowledgeVersionHistory({
  doc,
  versions,
  isBusy,
  error,
  onRollback,
  onClose,
  onOpenGoal,
}: KnowledgeVersionHistoryProps) {
  const texts = useKnowledgeTexts();
  const locale = useStore(appLocale);
  // Holds the number and not the place in the list, which shifts: v1 stands at 1 behind v2, and at
  // 2 once v3 has come.
  const [chosenVersion, setChosenVersion] = useState<number | null>(null);
  // Newest first, so the version before a given one is at the next index. toSorted makes a copy
  // and leaves the parent's array alone.
  const sorted = versions.toSorted((a, b) => b.version - a.version);
  // Is -1 before anything is chosen, or when the chosen version is no longer in the list; the
  // newest is then taken. Setting state while rendering makes React render again at once, and this
  // ends because the next pass finds the version. An empty list sets nothing.
  const chosenIndex = sorted.findIndex(({ version }) => version === chosenVersion);
  // The choice stays when a newer version comes.
  if (chosenIndex < 0 && sorted[0]) setChosenVersion(sorted[0].version);
  // Undefined at index -1, and then no comparison is drawn.
  const chosen = sorted[chosenIndex];
  // The comparison at the end takes the next entry of the sorted list, not the number less one: if
  // v2 is absent, v3 is compared with v1. Past the last entry it gets undefined, which marks the
  // first version.
  return (
    <aside
      aria-label={texts.versions}
      data-testid="knowledge-version-drawer"
      className="flex min-h-none flex-col gap-card-gap"
    >
      <header className="flex items-center gap-item-gap">
        <History aria-hidden className="size-icon-xs text-muted-foreground" />
        <h3 className="font-semibold text-sm">{texts.versions}</h3>
        <Badge variant="secondary" size="2xs">
          {versions.length}
        </Badge>
        <Button
          variant="ghost"
          size="icon-xs"
          className="ml-auto"
          testid="knowledge-history-close"
          aria-label={texts.closeHistory}
          onClick={onClose}
        >
          <X aria-hidden />
        </Button>
      </header>
      {error && <ErrorLine testid="knowledge-rollback-error">{error}</ErrorLine>}
      <ol
        data-testid="knowledge-version-list"
        className="flex max-h-empty-sm shrink-0 flex-col gap-stack overflow-y-auto"
      >
        {sorted.length === 0 && <li className="text-muted-foreground text-xs">{texts.noVersions}</li>}
        {sorted.map((entry) => {
          const { version, createdAtMs, origin, changeSummary, sourceGoalId, rolledBackFromVersion } = entry;
          // The current version has no button to roll back, as it would only repeat itself.
          const isCurrent = version === doc.currentVersion;
          // An empty text leaves out the whole time element, so the 0 in its title stands in for
          // no missing time; it only satisfies the type.
          const time = formatVersionTime(createdAtMs);
          // Choosing, rolling back and opening the goal are buttons side by side, because a button
          // may not contain another. isBusy blocks only the rollback, so versions can still be
          // compared while something is being saved.
          return (
            <li
              key={version}
              data-testid={`knowledge-version-row-v${version}`}
              className={mergeClasses(
                'flex flex-col gap-stack rounded-lg border border-border-subtle bg-card px-item-gap py-card-pad-sm text-xs',
                entry === chosen && 'border-ring bg-accent/half',
              )}
            >
              <div className="flex items-center gap-item-gap">
                <button
                  type="button"
                  data-testid={`knowledge-version-select-v${version}`}
                  aria-pressed={entry === chosen}
                  onClick={() => setChosenVersion(version)}
                  className="flex min-w-none flex-1 items-center gap-item-gap-sm rounded-sm text-left outline-none focus-visible:ring-2 focus-visible:ring-ring"
                >
                  <span className="font-medium tabular-nums">v{version}</span>
                  {isCurrent && (
                    <Badge variant="success" size="2xs">
                      {texts.current}
                    </Badge>
                  )}
                  <Badge variant={originVariant(origin)} size="2xs">
                    {originText(origin, texts)}
                  </Badge>
                  {time && (
                    <time
                      title={new Date(createdAtMs ?? 0).toLocaleString(locale)}
                      className="ml-auto shrink-0 text-2xs text-muted-foreground tabular-nums"
                    >
                      {time}
                    </time>
                  )}
                </button>
                {!isCurrent && (
                  <Button
                    variant="ghost"
                    size="2xs"
                    testid={`knowledge-rollback-v${version}`}
                    aria-label={`${texts.rollBack}: v${version}`}
                    disabled={isBusy}
                    onClick={() => onRollback(version)}
                  >
                    {texts.rollBack}
                  </Button>
                )}
              </div>
              {rolledBackFromVersion !== undefined && (
                <span className="text-muted-foreground">{texts.rolledBackFrom(rolledBackFromVersion)}</span>
              )}
              {changeSummary?.trim() && (
                <span className="break-words text-muted-foreground">{changeSummary}</span>
              )}
              {sourceGoalId && (
                <Button
                  variant="secondary"
                  size="2xs"
                  radius="full"
                  className="self-start"
                  testid={`knowledge-version-goal-${sourceGoalId}`}
                  onClick={() => onOpenGoal(sourceGoalId)}
                >
                  {texts.sourceGoal(sourceGoalId)}
                </Button>
              )}
            </li>
          );
        })}
      </ol>
      {chosen && <VersionDiff version={chosen} previous={sorted[chosenIndex + 1]} />}
    </aside>
  );
}
