import { isRecord, type JsonRecord, recordOf, textOf } from '../../../shared/api/json_record';
import { isNonBlankText } from '../../../shared/api/json_value';
import { isFeishuPluginId, isZuliPluginId } from '../../data/messenger_robots';

export interface SettingsFormField {
  name: string;
  label: string;
  kind: 'text' | 'password' | 'switch';
  placeholder: string;
}

/** The messengers' robots have a form of their own, with the words of their platforms. */
type SettingsFormKind = 'feishu' | 'zuli' | 'generic';

/** A list of entries that an extension keeps itself: its tools read and write them. */
export interface PluginSettingsFormSpec {
  kind: SettingsFormKind;
  loadTool: string;
  saveTool: string;
  /** The member that holds the list, in what both tools take and give. */
  listName: string;
  title: string;
  description: string;
  fields: readonly SettingsFormField[];
}

const textsOf = (value: unknown): string[] => (Array.isArray(value) ? value.filter(isNonBlankText) : []);

function readField(key: string, element: JsonRecord): SettingsFormField[] {
  const { type } = element;
  if (type !== 'Input' && type !== 'Switch') return [];
  const props = recordOf(element.props);
  const name = textOf(props, 'name').trim() || key;
  const inputKind = props.type === 'password' ? 'password' : 'text';
  return [
    {
      name,
      label: textOf(props, 'label').trim() || name,
      kind: type === 'Switch' ? 'switch' : inputKind,
      placeholder: textOf(props, 'placeholder'),
    },
  ];
}

/** The fields of an entry: those inside the first repeated element that has any, else all of the form. */
function readFields(elements: JsonRecord): SettingsFormField[] {
  const fieldsOf = (keys: readonly string[]) =>
    keys.flatMap((key) => readField(key, recordOf(elements[key])));
  for (const element of Object.values(elements)) {
    if (!isRecord(element) || !element.repeat) continue;
    for (const row of textsOf(element.children)) {
      const fields = fieldsOf(textsOf(recordOf(elements[row]).children));
      if (fields.length > 0) return fields;
    }
  }
  return fieldsOf(Object.keys(elements));
}

function kindOf(saveTool: string): SettingsFormKind {
  const [plugin = ''] = saveTool.split(/[:/]/);
  if (isFeishuPluginId(plugin)) return 'feishu';
  return isZuliPluginId(plugin) ? 'zuli' : 'generic';
}

/** The form that an extension's manifest declares; nothing for one that can't be read and written. */
export function readSettingsForm(settings: JsonRecord | null | undefined): PluginSettingsFormSpec | null {
  const { loadTool, saveTool, statePath, spec } = settings ?? {};
  if (!isNonBlankText(loadTool) || !isNonBlankText(saveTool)) return null;
  const { root, elements } = recordOf(spec);
  const formElements = recordOf(elements);
  const frame = recordOf(recordOf(formElements[String(root)]).props);
  const [listName] = isNonBlankText(statePath) ? statePath.trim().replace(/^\//, '').split('/') : [];
  return {
    kind: kindOf(saveTool),
    loadTool,
    saveTool,
    listName: listName || 'items',
    title: textOf(frame, 'title'),
    description: textOf(frame, 'description'),
    fields: readFields(formElements),
  };
}
