/*
 * Turns the spec of a settings form into the inputs to draw and the switch for the entry's
 * heading. A generic form keeps the fields of its spec, while the two robot kinds get a fixed list
 * worded by the texts passed in. In both cases the first switch of the spec goes to the heading.
 */
import { LOCAL_SPACE_ID } from '../../stores/workspace_store';
import type { PluginSettingsFormSpec, SettingsFormField } from './settings_form_spec';
import type { SettingsFormTexts } from './settings_form_texts';

export interface FormInput extends Omit<SettingsFormField, 'kind'> {
  kind: SettingsFormField['kind'] | 'site';
  /** The beginning of its element id. */
  elementId: string;
}

export interface SettingsFormLayout {
  inputs: readonly FormInput[];
  /** The switch in the entry's heading. */
  enableField: string | null;
}

type FixedInput = readonly [name: string, elementId: string, label: string, placeholder: string];

const feishuInputs = (texts: SettingsFormTexts): readonly FixedInput[] => [
  ['name', 'plugin-feishu-name', texts.name, texts.feishuNameExample],
  ['appId', 'plugin-feishu-appid', 'App ID', 'cli_xxxxxxxxxxxxxxxx'],
  ['domain', 'plugin-feishu-domain', texts.site, ''],
  ['appSecret', 'plugin-feishu-secret', 'App Secret', texts.enterFeishuSecret],
];

const zuliInputs = (texts: SettingsFormTexts): readonly FixedInput[] => [
  ['name', 'plugin-zuli-name', texts.name, texts.zuliNameExample],
  ['appId', 'plugin-zuli-appid', 'App ID', texts.zuliAppExample],
  ['spaceId', 'plugin-zuli-space', texts.space, LOCAL_SPACE_ID],
  ['userAccessToken', 'plugin-zuli-token', 'UserAccessToken', texts.enterSecret('UserAccessToken')],
];

/** Names of fixed fields that aren't plain text. */
const FIXED_KINDS: Readonly<Record<string, FormInput['kind'] | undefined>> = {
  domain: 'site',
  appSecret: 'password',
  userAccessToken: 'password',
};

/** The fields of an entry. Those of robots are fixed, whatever their manifests list. */
export function layOutForm(
  { kind, fields }: PluginSettingsFormSpec,
  texts: SettingsFormTexts,
): SettingsFormLayout {
  // This comes before the kinds part because a robot's manifest may name its own switch too. A
  // generic form without a switch keeps the null and has none in its heading.
  const firstSwitch = fields.find((field) => field.kind === 'switch')?.name ?? null;
  if (kind === 'generic') {
    // With the fields a (text), b (switch), c (switch) and d (password), b goes to the heading and
    // a, d, c remain in that order.
    const inputs = fields
      .filter(({ name }) => name !== firstSwitch)
      .map((field) => ({
        ...field,
        placeholder: field.placeholder || (field.kind === 'password' ? texts.enterSecret(field.label) : ''),
        elementId: `plugin-field-${field.name}`,
      }));
    // Switches stand below what is typed.
    const isSwitch = (input: FormInput) => Number(input.kind === 'switch');
    // The sort is stable, so fields keep their order within each group. It works in place, but on
    // the new array from above, never on the spec's own.
    return {
      inputs: inputs.sort((left, right) => isSwitch(left) - isSwitch(right)),
      enableField: firstSwitch,
    };
  }
  // Generic forms have returned already, so whatever isn't Feishu gets the Zuli list. A further
  // kind needs a branch here.
  const fixed = kind === 'feishu' ? feishuInputs(texts) : zuliInputs(texts);
  return {
    inputs: fixed.map(([name, elementId, label, placeholder]) => ({
      name,
      elementId,
      label,
      placeholder,
      kind: FIXED_KINDS[name] ?? 'text',
    })),
    enableField: firstSwitch ?? 'enabled',
  };
}
