/*
 * Lists the experts of the space as cards, narrowed by the search text, and opens the dialog for a
 * new or a chosen one. The experts and the state of their reading come from stores; only which
 * dialog is open is kept here. A saved dialog hands its result to `showExperts`, which feeds the
 * list from outside this component. While nothing is listed, the panel tells apart a failed read,
 * a read still under way, a search without a match and a space without experts.
 */
import { useStore } from '@nanostores/react';
import { Plus, SearchX, UserRoundPen } from 'lucide-react';
import { useState } from 'react';
import { foldText } from '../../../shared/folded_text';
import { Button } from '../../design/button';
import { EmptyState } from '../../design/empty_state';
import { describeReadFailure } from '../../design/notify';
import { DaemonWait } from '../../navigation/daemon_wait';
import { showExperts, spaceExperts, spaceSettingsRead } from '../../stores/space_settings_store';
import { useMessages } from '../../texts/message_formatter';
import { useCapabilityTexts } from '../capability_texts';
import { ExpertDialog } from './expert_dialog';

/** The experts of the space: names with their duties. */
export function ExpertsEditor({ search }: { search: string }) {
  const t = useMessages();
  const texts = useCapabilityTexts();
  // `value` is missing until the settings have been read, and `cause` is null unless reading
  // failed. Creating is blocked in both cases.
  const { value, cause } = useStore(spaceSettingsRead.live);
  const experts = useStore(spaceExperts);
  // A failure takes the place of the waiting and empty notices, but cards that the store still has
  // stay visible below it.
  const error = cause === null ? null : describeReadFailure({ zh: '专家', en: 'the experts' }, cause);
  // The object around the id separates two meanings of null: null itself is no dialog, `{
  // expertId: null }` is one for a new expert. For a known id the expert is looked up in `experts`
  // at each render.
  const [dialog, setDialog] = useState<{ expertId: string | null } | null>(null);
  // Kept beside `found` because an empty result needs both: with 3 experts and no match the notice
  // is about the search, with 0 it is about having none yet.
  const all = Object.entries(experts);
  // `search` must come in folded already, as only the expert's side is folded here. The line break
  // keeps the end of the name from joining the start of the duty into a false match. An empty
  // search keeps every expert.
  const found = all.filter(([, { name, duty }]) => foldText(`${name}\n${duty}`).includes(search));

  return (
    <section
      aria-label={texts.expertsLabel}
      data-testid="expert-capabilities"
      className="flex flex-1 flex-col gap-panel"
    >
      <div className="flex items-center justify-between gap-item-gap">
        <p className="text-muted-foreground text-xs">{texts.expertsHint}</p>
        <Button
          size="sm"
          testid="expert-create"
          disabled={error !== null || !value}
          onClick={() => setDialog({ expertId: null })}
        >
          <Plus aria-hidden />
          {texts.createExpert}
        </Button>
      </div>
      {error && (
        <div role="alert" className="flex flex-wrap items-center gap-item-gap text-destructive-text text-sm">
          <span className="select-text">{error}</span>
          <Button variant="outline" size="xs" onClick={spaceSettingsRead.retry}>
            {t('common.retry')}
          </Button>
        </div>
      )}
      {found.length === 0 &&
        !error &&
        (!value ? (
          <DaemonWait>{texts.readingExperts}</DaemonWait>
        ) : (
          <EmptyState
            testid="experts-empty"
            icon={all.length > 0 ? SearchX : UserRoundPen}
            heading={all.length > 0 ? texts.noExpertMatch : texts.noExpertsYet}
            hint={all.length > 0 ? texts.noMatchHint : texts.noExperts}
          />
        ))}
      <div className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,17rem),1fr))] gap-panel">
        {found.map(([id, { name, duty }]) => (
          <button
            key={id}
            type="button"
            data-testid={`expert-card-${id}`}
            onClick={() => setDialog({ expertId: id })}
            className="flex flex-col gap-stack rounded-xl border border-border-subtle bg-card p-panel text-left shadow-sm outline-none transition-colors hover:border-accent-border focus-visible:ring-2 focus-visible:ring-ring"
          >
            <span className="font-semibold text-sm">{name}</span>
            <span className="line-clamp-4 whitespace-pre-line text-muted-foreground text-xs">{duty}</span>
          </button>
        ))}
      </div>
      {dialog && (
        <ExpertDialog
          {...dialog}
          expert={dialog.expertId === null ? undefined : experts[dialog.expertId]}
          onSaved={showExperts}
          onClose={() => setDialog(null)}
        />
      )}
    </section>
  );
}
