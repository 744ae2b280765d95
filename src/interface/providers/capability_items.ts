/*
 * Turns the lists of a space's snapshot into the uniform items of the capabilities page. Each
 * converter yields a complete item and a smaller set of updates; the merge at the end uses the
 * first for an unknown id and the second for a known one. The lists are worked through in a fixed
 * order with the tools last, because a tool may also be matched to an earlier item by key or
 * title. Texts are chosen at conversion and stored as plain strings, so items made before a change
 * of locale keep their language.
 */
import type { CapabilitySnapshot } from '../../shared/api/capability_records';
import { isRecord } from '../../shared/api/json_record';
import { isNonBlankText } from '../../shared/api/json_value';
import { toolBilingualName, toolDisplayName } from '../messages/names/tool_names';
import { type BilingualText, inLocale } from '../texts/bilingual_text';
import { counted } from '../texts/counted';
import type { CapabilityItem } from './capability_item';
import {
  capabilityPackageOf,
  isMemoryCapability,
  isSquadCapability,
  normalizeCapabilityRef,
} from './capability_refs';

/**
 * The entry type of each list in the snapshot. The mapping keeps optional members optional, hence
 * the NonNullable in the converters' parameters.
 */
type Source = {
  [List in keyof CapabilitySnapshot]: CapabilitySnapshot[List] extends (infer Entry)[] | undefined
    ? Entry
    : never;
};

/** A new item, and which of its members an item of the same id takes over; empty ones say nothing. */
interface Conversion {
  item: CapabilityItem;
  /**
   * Mostly holds the raw values without the made-up fallbacks, so that a generated sentence
   * doesn't replace a real description.
   */
  updates: Partial<CapabilityItem>;
}

const indexed = { zh: '就绪 · 实时索引', en: 'Ready · Indexed live' };
/**
 * Being listed here also means being ready, so "indexing" counts as ready. A status added only for
 * its wording would change isReady as well.
 */
const DATA_STATUS: Readonly<Record<string, BilingualText>> = {
  connected: indexed,
  mounted: indexed,
  indexing: { zh: '索引中', en: 'Indexing' },
};

function convertData(entry: NonNullable<Source['connectedData']>): Conversion {
  // The defaults stand in for undefined members only. An entry with the id "x" and no dataType
  // gets the key "data.app.x".
  const { id = '', name = '', description = '', status = '', dataType = 'app' } = entry;
  const isReady = Object.hasOwn(DATA_STATUS, status);
  const statusText = inLocale(DATA_STATUS[status] ?? { zh: '未连接', en: 'Not connected' });
  return {
    item: {
      id,
      category: 'apps',
      key: `data.${dataType}.${id}`,
      title: name,
      summary: description || inLocale({ zh: `接入 ${name} 数据源`, en: `Data from ${name}` }),
      content: description,
      statusText,
      isReady,
      extensionPackage: capabilityPackageOf({ id }),
    },
    updates: { title: name, summary: description, statusText, isReady },
  };
}

function convertSubscription(entry: NonNullable<Source['eventSubscriptions']>): Conversion {
  const { id = '', topicOrRule = '', description = '', active, subscriptionType = 'watcher' } = entry;
  const statusText = inLocale(
    active ? { zh: '活跃监听中', en: 'Listening' } : { zh: '已停用', en: 'Disabled' },
  );
  // Used for the item and the updates alike: here a later entry without a description does replace
  // a known summary with the generated sentence.
  const summary =
    description || inLocale({ zh: `关注规则: ${topicOrRule}`, en: `Listens for: ${topicOrRule}` });
  return {
    item: {
      id,
      category: 'events',
      key: `events.${subscriptionType}.${id}`,
      title: topicOrRule || id,
      summary,
      content: description,
      statusText,
      isReady: active === true,
      extensionPackage: capabilityPackageOf({ id }),
    },
    updates: { title: topicOrRule, summary, statusText, isReady: active === true },
  };
}

function convertSkill(entry: NonNullable<Source['skills']>): Conversion {
  const { id = '', name = '', description = '', promptTemplate = '', enabled, extensionId } = entry;
  const extensionPackage = extensionId || capabilityPackageOf({ id });
  // Depends on the package, so that has to be settled first: the entry's own extensionId wins over
  // the one derived from the id. The updates carry both, which keeps key and package in step.
  const key = normalizeCapabilityRef(id, extensionPackage);
  const statusText = inLocale(enabled ? { zh: '已就绪', en: 'Ready' } : { zh: '已禁用', en: 'Disabled' });
  return {
    item: {
      id,
      category: 'skills',
      key,
      title: name,
      summary: description || inLocale({ zh: `已装配领域专业技能：${name}`, en: `Skill: ${name}` }),
      content: promptTemplate || description,
      statusText,
      isReady: enabled === true,
      extensionPackage,
    },
    updates: {
      title: name,
      summary: description,
      content: promptTemplate,
      statusText,
      extensionPackage,
      key,
    },
  };
}

const SERVER_STATUS: Readonly<Record<string, BilingualText>> = {
  running: { zh: '运行中 · 标准协议', en: 'Running · Standard protocol' },
  configured: { zh: '已配置', en: 'Configured' },
};

function convertServer(entry: NonNullable<Source['mcpServers']>): Conversion {
  const { id = '', name = '', status = '', toolCount, tools = [], transport } = entry;
  // A status outside the table is shown as it came, in both languages, and counts as not ready.
  const statusText = inLocale(SERVER_STATUS[status] ?? { zh: status, en: status });
  // A count of 0 is treated like a missing one: toolCount 0 with three listed tools gives 3.
  const count = toolCount || tools.length;
  const extensionPackage = capabilityPackageOf({ id });
  return {
    item: {
      id,
      category: 'mcp',
      key: `mcp.${id}`,
      title: name,
      summary: inLocale({
        zh: `挂载外部 MCP 服务，暴露 ${count} 项受控工具。`,
        en: `External MCP server with ${counted(count, 'tool')}.`,
      }),
      content: JSON.stringify({ transport, tools }),
      statusText,
      isReady: Object.hasOwn(SERVER_STATUS, status),
      extensionPackage,
    },
    updates: { title: name, statusText, extensionPackage },
  };
}

function convertWorkflow(entry: NonNullable<Source['workflows']>): Conversion {
  const { id = '', name = '', description = '', status, enabled } = entry;
  const idle = enabled ? { zh: '就绪 · 待命', en: 'Ready' } : { zh: '已停用', en: 'Disabled' };
  // "running" goes before the enabled flag: a disabled workflow that still runs is shown as
  // running. No isReady is set for workflows.
  const statusText = inLocale(status === 'running' ? { zh: '执行中', en: 'Running' } : idle);
  const extensionPackage = capabilityPackageOf({ id });
  return {
    item: {
      id,
      category: 'workflows',
      key: `workflows.${id}`,
      title: name,
      summary:
        description || inLocale({ zh: '可执行协同流水线与自动化工作流', en: 'A workflow that can run' }),
      content: description,
      statusText,
      extensionPackage,
    },
    updates: { title: name, summary: description, statusText, extensionPackage },
  };
}

function convertTool(entry: NonNullable<Source['tools']>): Conversion {
  const { name = '', description = '', category = 'process', sandboxed, parametersSchema } = entry;
  const id = entry.id || (name.startsWith('@') ? name : `tool-${name}`);
  const bilingualName = toolBilingualName(name);
  const title = bilingualName ? inLocale(bilingualName) : toolDisplayName(name);
  const statusText = inLocale(
    sandboxed ? { zh: '沙箱受控', en: 'Sandboxed' } : { zh: '原生运行', en: 'Runs natively' },
  );
  const extensionPackage = capabilityPackageOf({ id });
  // The updates have no title because the merge chooses between the known and the new one. A
  // schema that isn't a record adds no member at all, since spreading false adds nothing.
  return {
    item: {
      id,
      category: 'tools',
      key: `tools.${category}.${name}`,
      title,
      summary:
        description || inLocale({ zh: `底层本地与沙箱执行工具: ${title}`, en: `Built-in tool: ${title}` }),
      content: description,
      statusText,
      isReady: true,
      extensionPackage,
      ...(isRecord(parametersSchema) && { parametersSchema: JSON.stringify(parametersSchema, null, 2) }),
    },
    updates: { summary: description, statusText, extensionPackage },
  };
}

/**
 * Booleans pass even when false, so an item can lose its readiness; blank or missing texts are
 * dropped. Updates of { title: '', isReady: false } keep the old title and set isReady to false.
 */
const withUpdates = (item: CapabilityItem, updates: Partial<CapabilityItem>): CapabilityItem => ({
  ...item,
  ...Object.fromEntries(
    Object.entries(updates).filter(([, value]) => typeof value === 'boolean' || isNonBlankText(value)),
  ),
});

/**
 * The catalog of a space: the page's providers and models, and everything else as the snapshot tells it. Of two
 * entries with one id the later one updates the earlier.
 */
export function snapshotToCapabilityItems(
  current: readonly CapabilityItem[],
  snapshot: CapabilitySnapshot,
): CapabilityItem[] {
  // The key is always the item's own id, and no update contains an id. Updating an entry keeps its
  // place in the order.
  const items = new Map<string, CapabilityItem>();
  for (const item of current) {
    // Everything but providers and models is built anew from the snapshot, so entries that it no
    // longer lists disappear.
    const isKept = ['providers', 'models'].includes(item.category) && !isSquadCapability(item);
    if (isKept && !isMemoryCapability(item)) items.set(item.id, item);
  }
  const {
    connectedData = [],
    eventSubscriptions = [],
    skills = [],
    mcpServers = [],
    workflows = [],
    tools = [],
  } = snapshot;
  // Updates never contain a category: an item keeps the one under which it first came in, even
  // when another list updates it.
  const add = ({ item, updates }: Conversion) => {
    const known = items.get(item.id);
    items.set(item.id, known ? withUpdates(known, updates) : item);
  };

  // Filtered before the conversion, so that a memory entry can't update an item that has the same
  // id.
  connectedData
    .filter((entry) => !isMemoryCapability(entry))
    .map(convertData)
    .forEach(add);
  eventSubscriptions.map(convertSubscription).forEach(add);
  skills.map(convertSkill).forEach(add);
  mcpServers.map(convertServer).forEach(add);
  workflows.map(convertWorkflow).forEach(add);

  for (const entry of tools) {
    const { item, updates } = convertTool(entry);
    const name = entry.name ?? '';
    const isNamed = (title: string) => title.toLowerCase() === name.toLowerCase();
    // From the surest match to the weakest: the id, the bare name as an id, then the first item
    // with the same key or a title equal to the name in any case. A tool "Search" thus joins a
    // skill titled "search". Empty titles are left out, or a nameless tool would match the first
    // untitled item.
    const known =
      items.get(item.id) ??
      items.get(name) ??
      [...items.values()].find(({ key, title }) => key === item.key || (title !== '' && isNamed(title)));
    if (!known) {
      items.set(item.id, item);
      continue;
    }
    // A title that is blank or merely repeats the raw name gives way to the tool's display title;
    // any other is kept.
    const title = known.title.trim() === '' || isNamed(known.title) ? item.title : known.title;
    // Stored under the known id, since the tool's own id may differ and would leave two entries
    // for one capability.
    items.set(known.id, withUpdates(known, { ...updates, title }));
  }
  // Catches memory items that came in through the other lists, which aren't filtered on entry.
  return [...items.values()].filter((item) => !isMemoryCapability(item));
}
