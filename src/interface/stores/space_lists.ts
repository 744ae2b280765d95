import type { Agent } from '../../shared/api/agent_records';
import type { CapabilitySnapshot } from '../../shared/api/capability_records';
import type { ExtensionBundle, InstalledExtensionDto } from '../../shared/api/extension_records';
import type { ProjectEvent } from '../../shared/api/project_records';
import type { Team } from '../../shared/api/team_records';
import { getAgent, invalidateAgentListCache, listAgents } from '../data/agent_operations';
import { getSpaceCapabilities, invalidateCapabilitiesCache } from '../data/capability_operations';
import { listExtensionBundles, listInstalledExtensions } from '../data/extension_operations';
import { onProjectEventChanged } from '../data/project_activity_operations';
import { listAssistantSessions } from '../data/session_operations';
import { invalidateTeamListCache, listTeams } from '../data/team_operations';
import { inLocale } from '../texts/bilingual_text';
import { createRuns } from './latest_run';
import { createLiveRead, usualSigns } from './live_read';
import { createRecordList } from './record_list';

const TEAM_ACTIONS: readonly unknown[] = [
  'team.created',
  'team.updated',
  'team.deleted',
  'team.member.updated',
];

const MOST_SPACES = 3;

/**
 * Makes one for each space, which all screens of the window share. Of spaces that nobody looks at, the last few are
 * kept, so that a screen can show what is known before it is read anew.
 */
export function perSpace<Made extends { isInUse(): boolean }>(
  make: (spaceId: string) => Made,
): (spaceId: string) => Made {
  const bySpace = new Map<string, Made>();
  return (spaceId) => {
    const made = bySpace.get(spaceId) ?? make(spaceId);
    bySpace.delete(spaceId);
    for (const [other, { isInUse }] of bySpace)
      if (bySpace.size >= MOST_SPACES && !isInUse()) bySpace.delete(other);
    bySpace.set(spaceId, made);
    return made;
  };
}

// An answer from a moment ago may not know of what another window has just saved: each read asks the daemon.

/** The agents of a space. */
export const spaceAgents = perSpace((spaceId) => {
  const agents = createRecordList<Agent>({ zh: '智能体', en: 'the agents' }, () => {
    invalidateAgentListCache();
    return listAgents(spaceId);
  });
  const readsOfOne = new Map<string, ReturnType<typeof createRuns>>();
  return {
    ...agents,

    /** Reads an agent anew that may have changed its own profile. */
    async readOne(agentId: string): Promise<void> {
      const startRun = readsOfOne.get(agentId) ?? createRuns();
      readsOfOne.set(agentId, startRun);
      const isLatest = startRun();
      const agent = await getAgent(agentId, spaceId);
      if (isLatest()) agents.put(agent);
    },
  };
});

/** The project groups of a space. */
export const spaceTeams = perSpace((spaceId) =>
  createRecordList<Team>({ zh: '项目组', en: 'the project groups' }, () => {
    invalidateTeamListCache();
    return listTeams(spaceId);
  }, [
    ...usualSigns,
    (listener) =>
      onProjectEventChanged(({ event, action }: ProjectEvent) => {
        if (event === 'project_changed' && TEAM_ACTIONS.includes(action)) listener();
      }),
  ]),
);

/** Tools, skills and all else that the agents of a space can draw on. */
export const spaceCapabilities = perSpace((spaceId) =>
  createLiveRead<CapabilitySnapshot>({ zh: '能力', en: 'the capabilities' }, async () => {
    invalidateCapabilitiesCache();
    const { snapshot } = await getSpaceCapabilities({ spaceId });
    if (snapshot) return snapshot;
    throw new Error(
      inLocale({
        zh: '能力目录没有返回快照，请重试。',
        en: 'The daemon reported no capabilities. Try again.',
      }),
    );
  }),
);

/** The extensions that are installed, whatever the space. */
export const installedExtensions = createLiveRead<readonly InstalledExtensionDto[]>(
  { zh: '已安装的插件', en: 'the installed extensions' },
  listInstalledExtensions,
);

/** The extensions that a space can have. */
export const extensionCatalogue = perSpace((spaceId) =>
  createLiveRead<readonly ExtensionBundle[]>({ zh: '插件目录', en: 'the catalogue of extensions' }, () =>
    listExtensionBundles({ spaceId }),
  ),
);

/** The conversations with the built-in assistant. */
export const assistantSessionList = createLiveRead(
  { zh: '助理会话', en: 'the assistant’s conversations' },
  listAssistantSessions,
);
