import { computed, type ReadableAtom } from 'nanostores';
import type { Team } from '../../../shared/api/team_records';
import { type EntityTitleEntry, registerEntityTitles } from '../../rich_content/entities/entity_titles';
import type { GroupLiveStore } from '../../team_store/group_live_store';
import { ownerKeyOf } from '../../team_store/group_state';
import { appLocale } from '../../texts/active_locale';
import { inLocale } from '../../texts/bilingual_text';
import type { GroupCatalogue } from './group_catalogue';

/** Tells messages how the group, its members and its tasks are called. */
export function followEntityTitles(
  spaceId: string,
  catalogue: GroupCatalogue,
  store: GroupLiveStore,
  selectedTeam: ReadableAtom<Team | null>,
): () => void {
  const titles = computed(
    [selectedTeam, store.profiles, store.agents, store.tasks, catalogue.experts, appLocale],
    (team, profiles, agents, tasks, experts): EntityTitleEntry[] => {
      const agent = inLocale({ zh: '智能体', en: 'Agent' });
      const expertName = inLocale({ zh: '专家', en: 'Expert' });
      const known: EntityTitleEntry[] = [
        ...Object.entries(experts).map(([id, { name, duty }]) => ({
          kind: 'agent' as const,
          id,
          title: name || expertName,
          subtitle: duty || expertName,
        })),
        ...profiles.map(({ id, name, signature, avatar }) => ({
          kind: 'agent' as const,
          id,
          title: name || agent,
          subtitle: signature || agent,
          avatar,
        })),
        ...tasks.map(({ id, title }) => ({ kind: 'task' as const, id, title })),
      ];
      if (team) {
        const title = team.title || inLocale({ zh: '当前项目组', en: 'Current project group' });
        known.push({ kind: 'team', id: team.id, title });
      }
      for (const member of team?.members ?? []) {
        const entry = team && agents[ownerKeyOf(team, member)];
        const lead = inLocale({ zh: '主理人', en: 'Lead' });
        const described = {
          title: entry?.name || member.title || inLocale({ zh: '成员', en: 'Member' }),
          subtitle: member.isLead ? lead : member.title,
          avatar: entry?.avatar,
        };
        for (const id of [member.id, member.agentId]) if (id) known.push({ kind: 'agent', id, ...described });
      }
      return known.map((entry) => ({ ...entry, spaceId }));
    },
  );
  return titles.subscribe((entries) => registerEntityTitles(entries));
}
