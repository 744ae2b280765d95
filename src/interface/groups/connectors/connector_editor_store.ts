/*
 * Holds the state of one opened connector editor and the rules for moving, blocking and saving.
 * Form changes go through one merging function, while the robot pickers and the pairing by QR code
 * keep stores of their own that are consulted when saving is checked. The caller runs open first
 * and keeps the function it returns, because a save delivers its result only while the editor is
 * open. Saving checks the form, settles the robot or identity, and then passes the finished input
 * on.
 */
import { map, readonlyType } from 'nanostores';
import type { ExtensionBundle } from '../../../shared/api/extension_records';
import type { JsonRecord } from '../../../shared/api/json_record';
import type {
  ConnectorCapability,
  TeamConnector,
  TeamConnectorInput,
} from '../../../shared/api/team_records';
import { createRobotQr } from '../../capabilities/settings_forms/robot_qr';
import { formatErrorMessage } from '../../design/notify';
import { buildConnectorInput, type ConnectorForm, readConnectorForm } from './connector_form';
import {
  type ConnectorKind,
  capabilitiesOfKind,
  findPreset,
  type InstalledConnectorPlugin,
  loadConnectorPlugins,
  RSS_PLUGIN_ID,
} from './connector_kinds';
import { getConnectorTexts } from './connector_texts';
import { type ConnectorRobot, createRobotPicker } from './robot_picker';

interface ConnectorEditorState {
  /** First the kind, then its settings. */
  step: 1 | 2;
  form: ConnectorForm;
  plugins: readonly InstalledConnectorPlugin[];
  isSaving: boolean;
  error: string;
}

export interface ConnectorEditorSurroundings {
  teamId: string;
  spaceId: string | null;
  /** Null for a new one. */
  connector: TeamConnector | null;
  /** All of the group. */
  connectors: readonly TeamConnector[];
  runTool(tool: string, input: JsonRecord): Promise<unknown>;
  listExtensionBundles(input?: { spaceId: string }): Promise<ExtensionBundle[]>;
  /** Rejects with what the editor then shows. */
  onSave(input: TeamConnectorInput): Promise<void>;
}

/** A name that came from the choice of a robot, in either language. */
const ROBOT_NAME = /^(?:Zuli|飞书|Feishu) · /;

/** The state of the connector editor, for one opening. */
export function createConnectorEditor(surroundings: ConnectorEditorSurroundings) {
  const { teamId, spaceId, connector, runTool } = surroundings;
  const state = map<ConnectorEditorState>({
    step: connector ? 2 : 1,
    form: readConnectorForm(connector ?? undefined),
    plugins: [],
    isSaving: false,
    error: '',
  });
  const changeForm = (changes: Partial<ConnectorForm>) =>
    state.setKey('form', { ...state.get().form, ...changes });
  /** The name that a robot has brought along goes with it. */
  function forgetRobotName(): void {
    if (ROBOT_NAME.test(state.get().form.name)) changeForm({ name: '' });
  }
  // An empty identity counts as none.
  const storedKey = connector?.identityId || null;
  // Read again after the waiting in save, so that a closed editor delivers nothing.
  let isOpen = false;

  // Leaves the edited connector out of the list, so that its own robot doesn't count as taken.
  const makePicker = (kind: 'zuli' | 'feishu') =>
    createRobotPicker({
      kind,
      storedKey,
      connectors: surroundings.connectors.filter(({ id }) => id !== connector?.id),
      spaceId,
      runTool,
      onChosen({ name }: ConnectorRobot) {
        const { messengers, robot } = getConnectorTexts();
        const current = state.get().form.name;
        // A name the user typed stays. An empty one, or one from an earlier choice such as 'Zuli ·
        // 小助', gives way to the new robot's.
        if (current.trim() && !ROBOT_NAME.test(current)) return;
        changeForm({ name: `${messengers[kind]} · ${name?.trim() || robot}` });
      },
      onAdding: forgetRobotName,
    });
  const pickers = { zuli: makePicker('zuli'), feishu: makePicker('feishu') };
  const pickerOf = (kind: ConnectorKind) =>
    kind === 'zuli' || kind === 'feishu' ? pickers[kind] : undefined;
  const qr = createRobotQr({ runTool, onAdded: pickers.feishu.adopt });

  function enterStep(step: 1 | 2): void {
    // Going back abandons a pairing, which would otherwise go on polling for a kind that may
    // change.
    if (step === 1) qr.cancel();
    state.setKey('step', step);
    if (step === 2) pickerOf(state.get().form.kind)?.load();
  }

  function isBlocked(): boolean {
    const { form, isSaving } = state.get();
    if (isSaving || !form.name.trim()) return true;
    if (form.kind === RSS_PLUGIN_ID && !form.feedUrl.trim()) return true;
    const { isGenerating, secondsLeft } = qr.state.get();
    // While a code is being made or its countdown runs, the robot is still undecided.
    if (form.kind === 'feishu' && (isGenerating || secondsLeft !== null)) return true;
    return pickerOf(form.kind)?.isBlocked() ?? false;
  }

  /** The messengers' robot, or what the user entered; cards without a field for it keep what is stored. */
  async function settleIdentity({ kind, name, identity }: ConnectorForm): Promise<string | null> {
    const picker = pickerOf(kind);
    if (picker) return picker.settle(name.trim());
    // Presets show no identity field, so the stored value is passed through unchanged; for other
    // kinds a blank field means null.
    return findPreset(kind) ? storedKey : identity.trim() || null;
  }

  return {
    state: readonlyType(state),
    pickers,
    qr,
    changeForm,
    enterStep,
    isBlocked,

    /** Reads what the editor offers; ends what it began when it closes. */
    open(): () => void {
      isOpen = true;
      // A failure is swallowed, and the editor then works with the presets alone.
      surroundings.listExtensionBundles(spaceId ? { spaceId } : undefined).then(
        (bundles) => state.setKey('plugins', loadConnectorPlugins(bundles)),
        () => {}, // Without the list there are the cards.
      );
      if (connector) enterStep(2);
      return () => {
        isOpen = false;
        qr.cancel();
      };
    },

    chooseKind(kind: ConnectorKind): void {
      const { form, plugins } = state.get();
      if (kind === form.kind) return;
      // Capabilities start over with the defaults of the new kind, so switches set for the
      // previous one are lost. Choosing the same kind again returns earlier and keeps them.
      changeForm({
        kind,
        capabilities: capabilitiesOfKind(kind, plugins),
      });
      // Otherwise a Feishu connector could keep a name that begins with 'Zuli'.
      forgetRobotName();
    },

    setCapability(capability: ConnectorCapability, isOn: boolean): void {
      // Removing it first prevents duplicates. Switching on appends: 'tools' added to ['reply']
      // gives ['reply', 'tools'].
      const others = state.get().form.capabilities.filter((other) => other !== capability);
      changeForm({ capabilities: isOn ? [...others, capability] : others });
    },

    startPairing(): void {
      // Read before the picker changes its state for the pairing.
      const { credentials } = pickers.feishu.state.get();
      pickers.feishu.startPairing();
      const name = credentials.robotName.trim() || state.get().form.name.trim();
      qr.start({ domain: credentials.domain, name });
    },

    async save(): Promise<void> {
      if (isBlocked()) return;
      const { form } = state.get();
      // isSaving makes isBlocked true, so a second Enter or click during the save returns at once.
      state.set({ ...state.get(), isSaving: true, error: '' });
      try {
        // Builds the input first: a wrong scope must show before a robot is stored.
        const input = buildConnectorInput(teamId, form, null, connector ?? undefined);
        const identityId = await settleIdentity(form);
        // If the dialog closed while the robot was being settled, the connector isn't saved,
        // though the robot may already be stored.
        if (isOpen) await surroundings.onSave({ ...input, identityId });
      } catch (error) {
        state.setKey('error', formatErrorMessage(error, String(error)));
      } finally {
        state.setKey('isSaving', false);
      }
    },
  };
}

export type ConnectorEditorStore = ReturnType<typeof createConnectorEditor>;
