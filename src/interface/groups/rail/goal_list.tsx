/*
 * Lists a group's goals with their titles and, for goals that have tasks, how many of them are
 * done. Live goals from the store come before those in the team's record.
 */
import { useStore } from '@nanostores/react';
import { Flag } from 'lucide-react';
import type { Team } from '../../../shared/api/team_records';
import { groupLiveStore } from '../../team_store/group_live_store';
import { useMessages } from '../../texts/message_formatter';
import { openItemsOf } from '../board/plan_items';
import { useRailTexts } from './rail_texts';

/** The group's goals where no plugin draws them. */
export function GoalList({ team }: { team: Team }) {
  const t = useMessages();
  const texts = useRailTexts();
  const liveGoals = useStore(groupLiveStore.goals);
  // An empty live list counts as nothing known yet, so the team's own goals are shown until at
  // least one live goal arrives.
  const goals = liveGoals.length > 0 ? liveGoals : (team.goals ?? []);
  if (goals.length === 0) {
    return <p className="px-item-gap text-muted-foreground text-xs">{t('work.goals.empty')}</p>;
  }
  // Done tasks are counted as the rest: of 5 tasks with 2 open, the text gets 3 and 5. A blank
  // title gives way to the goal's id.
  return (
    <ul className="flex flex-col gap-item-gap">
      {goals.map(({ goalId, title, tasks = [] }) => (
        <li key={goalId} className="flex gap-item-gap px-item-gap text-sm">
          <Flag aria-hidden className="mt-micro size-icon-xs shrink-0 text-muted-foreground" />
          <div className="flex min-w-none flex-col gap-micro">
            <span className="break-words">{title?.trim() || goalId}</span>
            {tasks.length > 0 && (
              <span className="text-muted-foreground text-xs">
                {texts.tasksDone(tasks.length - openItemsOf(tasks).length, tasks.length)}
              </span>
            )}
          </div>
        </li>
      ))}
    </ul>
  );
}
