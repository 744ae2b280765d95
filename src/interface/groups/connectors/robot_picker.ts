import { map, readonlyType } from 'nanostores';
import { isRecord, type JsonRecord } from '../../../shared/api/json_record';
import type { TeamConnector } from '../../../shared/api/team_records';
import { answerOf } from '../../capabilities/settings_forms/robot_qr';
import { FEISHU_PLUGIN_ID, ZULI_PLUGIN_ID } from '../../data/messenger_robots';
import { formatErrorMessage } from '../../design/notify';
import { changerOf } from '../../stores/change_state';
import { createRuns } from '../../stores/latest_run';
import { LOCAL_SPACE_ID } from '../../stores/workspace_store';
import { connectorKindOf } from './connector_kinds';
import { getConnectorTexts } from './connector_texts';

/** A robot account of a messenger, as the messenger's extension lists it: without its secrets. */
export interface ConnectorRobot {
  id?: string;
  name?: string;
  appId?: string;
  enabled?: boolean;
  [member: string]: unknown;
}

interface RobotCredentials {
  robotName: string;
  appId: string;
  /** The access token or the App Secret. */
  secret: string;
  domain: 'feishu' | 'lark';
}

interface RobotPickerState {
  robots: readonly ConnectorRobot[];
  isLoading: boolean;
  /** Why the robots couldn't be read. */
  error: string;
  chosenKey: string;
  /** The user enters a new one. */
  isAdding: boolean;
  credentials: RobotCredentials;
}

type RobotState = 'mounted' | 'disabled' | 'ready';

interface RobotPickerSurroundings {
  kind: 'zuli' | 'feishu';
  /** The other connectors of the group. */
  connectors: readonly TeamConnector[];
  /** The robot of the connector that is being edited. */
  storedKey: string | null;
  spaceId: string | null;
  runTool(tool: string, input: JsonRecord): Promise<unknown>;
  onChosen(robot: ConnectorRobot): void;
  /** A new robot takes the place of the chosen one. */
  onAdding(): void;
}

const PLUGIN_IDS = { zuli: ZULI_PLUGIN_ID, feishu: FEISHU_PLUGIN_ID };
const NO_CREDENTIALS: RobotCredentials = { robotName: '', appId: '', secret: '', domain: 'feishu' };

export const robotKey = ({ id = '', appId = '' }: ConnectorRobot): string => id.trim() || appId.trim();

const newRobotId = (kind: string): string => {
  const [random = 0] = crypto.getRandomValues(new Uint32Array(1));
  return `${kind}-${Date.now().toString(36)}${random.toString(16).padStart(8, '0')}`;
};

const readRobots = (answer: JsonRecord): ConnectorRobot[] | null =>
  Array.isArray(answer.robots) ? answer.robots.filter(isRecord) : null;

/** Which robot of a messenger speaks for the connector. */
export function createRobotPicker(surroundings: RobotPickerSurroundings) {
  const { kind, storedKey, connectors, runTool } = surroundings;
  const state = map<RobotPickerState>({
    robots: [],
    isLoading: false,
    error: '',
    chosenKey: storedKey ?? '',
    isAdding: false,
    credentials: NO_CREDENTIALS,
  });
  const change = changerOf(state);
  const tool = (name: string) => `${PLUGIN_IDS[kind]}:robots.${name}`;
  const usedKeys = new Set(
    connectors
      .filter(({ pluginId }) => connectorKindOf(pluginId) === kind)
      .map(({ identityId }) => identityId),
  );
  const startLoad = createRuns();

  function stateOf(robot: ConnectorRobot): RobotState {
    const key = robotKey(robot);
    if (usedKeys.has(key)) return 'mounted';
    return key && robot.enabled !== false ? 'ready' : 'disabled';
  }
  const findReady = (robots: readonly ConnectorRobot[]) => robots.find((robot) => stateOf(robot) === 'ready');
  const isReadyKey = (key: string) =>
    state.get().robots.some((robot) => robotKey(robot) === key && stateOf(robot) === 'ready');
  const isStored = () => storedKey !== null && state.get().chosenKey === storedKey;
  /** Whether the form for a new robot shows. */
  const isEntering = () => state.get().isAdding || state.get().robots.length === 0;
  const hasTyped = () => {
    const { appId, secret } = state.get().credentials;
    return `${appId}${secret}`.trim() !== '';
  };
  /** The connector's own robot, which may not be listed; what is typed into the form takes its place. */
  const keepsStored = () => isStored() && !state.get().isAdding && !(isEntering() && hasTyped());

  function choose(robot: ConnectorRobot): void {
    const key = robotKey(robot);
    if (!key || usedKeys.has(key)) return;
    change({ chosenKey: key });
    surroundings.onChosen(robot);
  }

  function startAdding(): void {
    change({ isAdding: true });
    surroundings.onAdding();
  }

  async function listRobots(): Promise<ConnectorRobot[]> {
    const robots = readRobots(answerOf(await runTool(tool('list'), {})));
    if (!robots) throw new Error(getConnectorTexts().noRobotList);
    return robots;
  }

  return {
    kind,
    state: readonlyType(state),
    stateOf,
    choose,
    startAdding,

    /** A robot is on its way by a scan, whatever has become of the list. */
    startPairing(): void {
      startLoad();
      change({ isLoading: false, error: '' });
      startAdding();
    },

    stopAdding(): void {
      change({ isAdding: false });
      const chosen = state.get().robots.find((robot) => robotKey(robot) === state.get().chosenKey);
      if (chosen) surroundings.onChosen(chosen);
    },
    enter: (credentials: Partial<RobotCredentials>) =>
      change({ credentials: { ...state.get().credentials, ...credentials } }),

    async load(): Promise<void> {
      const isLatest = startLoad();
      change({ isLoading: true, error: '' });
      try {
        const robots = await listRobots();
        if (!isLatest()) return;
        // An empty form has no more to offer than the list.
        const isAdding = state.get().isAdding && (robots.length === 0 || hasTyped());
        change({ robots, isAdding, isLoading: false });
        if (isStored() || isReadyKey(state.get().chosenKey)) return;
        change({ chosenKey: '' });
        const ready = findReady(robots);
        if (ready) choose(ready);
      } catch (error) {
        if (isLatest()) change({ isLoading: false, error: formatErrorMessage(error, String(error)) });
      }
    },

    /** Takes over a robot that the extension has just made. */
    adopt(answer: JsonRecord): void {
      startLoad();
      const made: ConnectorRobot | null = isRecord(answer.robot) ? answer.robot : null;
      const listed = readRobots(answer);
      const others = state.get().robots.filter((robot) => !made || robotKey(robot) !== robotKey(made));
      const robots = listed?.length ? listed : made ? [...others, made] : state.get().robots;
      change({ robots, isAdding: false, isLoading: false, credentials: NO_CREDENTIALS });
      const robot = made ?? robots[0];
      if (robot) choose(robot);
    },

    /** Whether the connector can't be saved with this choice. */
    isBlocked(): boolean {
      const { isLoading, error, chosenKey, credentials } = state.get();
      if (isLoading) return true;
      if (keepsStored()) return false;
      if (error) return true;
      if (isEntering()) return !credentials.appId.trim() || !credentials.secret.trim();
      return !isReadyKey(chosenKey);
    },

    /** Stores a robot that was entered, and answers the key of the chosen one. */
    async settle(connectorName: string): Promise<string | null> {
      const { credentials, chosenKey } = state.get();
      if (!isEntering() || keepsStored()) return chosenKey || null;
      // The extension keeps no others than those it is given, and the list here may never have come, or be old.
      const robots = await listRobots();
      const { appId, secret, domain, robotName } = credentials;
      const shared = { id: newRobotId(kind), appId: appId.trim(), enabled: true };
      const robot: ConnectorRobot =
        kind === 'zuli'
          ? { ...shared, name: connectorName, spaceId: surroundings.spaceId ?? LOCAL_SPACE_ID }
          : { ...shared, name: robotName.trim() || connectorName, domain };
      const secretName = kind === 'zuli' ? 'robotAccessToken' : 'appSecret';
      const answer = answerOf(
        await runTool(tool('save'), { robots: [...robots, { ...robot, [secretName]: secret.trim() }] }),
      );
      // A second try after a failure finds the robot there.
      const listed = readRobots(answer);
      change({
        robots: listed?.length ? listed : [...robots, robot],
        chosenKey: shared.id,
        isAdding: false,
        credentials: { ...NO_CREDENTIALS, domain },
      });
      return shared.id;
    },
  };
}

export type RobotPicker = ReturnType<typeof createRobotPicker>;
