import type { CapabilitySnapshot } from '../../shared/api/capability_records';
import { isNonBlankText } from '../../shared/api/json_value';
import { toolBilingualName, toolDisplayName } from '../tool_cards/names/tool_names';
import type { CapabilityItem } from './capability_item';
import {
  capabilityPackageOf,
  isMemoryCapability,
  isSquadCapability,
  normalizeCapabilityRef,
} from './capability_refs';

type Source = {
  [List in keyof CapabilitySnapshot]: CapabilitySnapshot[List] extends (infer Entry)[] | undefined
    ? Entry
    : never;
};

/** A new item, and which of its members an item of the same id takes over; empty ones say nothing. */
interface Conversion {
  item: CapabilityItem;
  updates: Partial<CapabilityItem>;
}

const DATA_STATUS: Readonly<Record<string, string>> = {
  connected: '就绪 · 实时索引',
  mounted: '就绪 · 实时索引',
  indexing: '索引中',
};

function convertData(entry: NonNullable<Source['connectedData']>): Conversion {
  const { id = '', name = '', description = '', status = '', dataType = 'app' } = entry;
  const statusText = DATA_STATUS[status] ?? '未连接';
  return {
    item: {
      id,
      category: 'apps',
      key: `data.${dataType}.${id}`,
      title: name,
      summary: description || `接入 ${name} 数据源`,
      content: description,
      statusText,
      extensionPackage: capabilityPackageOf({ id }),
    },
    updates: { title: name, summary: description, statusText },
  };
}

function convertSubscription(entry: NonNullable<Source['eventSubscriptions']>): Conversion {
  const { id = '', topicOrRule = '', description = '', active, subscriptionType = 'watcher' } = entry;
  const statusText = active ? '活跃监听中' : '已停用';
  const summary = description || `关注规则: ${topicOrRule}`;
  return {
    item: {
      id,
      category: 'events',
      key: `events.${subscriptionType}.${id}`,
      title: topicOrRule || id,
      summary,
      content: description,
      statusText,
      extensionPackage: capabilityPackageOf({ id }),
    },
    updates: { title: topicOrRule, summary, statusText },
  };
}

function convertSkill(entry: NonNullable<Source['skills']>): Conversion {
  const { id = '', name = '', description = '', promptTemplate = '', enabled, extensionId } = entry;
  const extensionPackage = extensionId || capabilityPackageOf({ id });
  const key = normalizeCapabilityRef(id, extensionPackage);
  const statusText = enabled ? '已就绪' : '已禁用';
  return {
    item: {
      id,
      category: 'skills',
      key,
      title: name,
      summary: description || `已装配领域专业技能：${name}`,
      content: promptTemplate || description,
      statusText,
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

const SERVER_STATUS: Readonly<Record<string, string>> = {
  running: '运行中 · 标准协议',
  configured: '已配置',
};

function convertServer(entry: NonNullable<Source['mcpServers']>): Conversion {
  const { id = '', name = '', status = '', toolCount, tools = [], transport } = entry;
  const statusText = SERVER_STATUS[status] ?? status;
  const extensionPackage = capabilityPackageOf({ id });
  return {
    item: {
      id,
      category: 'mcp',
      key: `mcp.${id}`,
      title: name,
      summary: `挂载外部 MCP 服务，暴露 ${toolCount || tools.length} 项受控工具。`,
      content: JSON.stringify({ transport, tools }),
      statusText,
      extensionPackage,
    },
    updates: { title: name, statusText, extensionPackage },
  };
}

function convertWorkflow(entry: NonNullable<Source['workflows']>): Conversion {
  const { id = '', name = '', description = '', status, enabled } = entry;
  const idleText = enabled ? '就绪 · 待命' : '已停用';
  const statusText = status === 'running' ? '执行中' : idleText;
  const extensionPackage = capabilityPackageOf({ id });
  return {
    item: {
      id,
      category: 'workflows',
      key: `workflows.${id}`,
      title: name,
      summary: description || '可执行协同流水线与自动化工作流',
      content: description,
      statusText,
      extensionPackage,
    },
    updates: { title: name, summary: description, statusText, extensionPackage },
  };
}

function convertTool(entry: NonNullable<Source['tools']>): Conversion {
  const { name = '', description = '', category = 'process', sandboxed } = entry;
  const id = entry.id || (name.startsWith('@') ? name : `tool-${name}`);
  const title = toolBilingualName(name)?.zh ?? toolDisplayName(name);
  const statusText = sandboxed ? '沙箱受控' : '原生运行';
  const extensionPackage = capabilityPackageOf({ id });
  return {
    item: {
      id,
      category: 'tools',
      key: `tools.${category}.${name}`,
      title,
      summary: description || `底层本地与沙箱执行工具: ${title}`,
      content: description,
      statusText,
      extensionPackage,
    },
    updates: { summary: description, statusText, extensionPackage },
  };
}

const withUpdates = (item: CapabilityItem, updates: Partial<CapabilityItem>): CapabilityItem => ({
  ...item,
  ...Object.fromEntries(Object.entries(updates).filter(([, value]) => isNonBlankText(value))),
});

/**
 * The catalog of a space: the page's providers and models, and everything else as the snapshot tells it. Of two
 * entries with one id the later one updates the earlier.
 */
export function snapshotToCapabilityItems(
  current: readonly CapabilityItem[],
  snapshot: CapabilitySnapshot,
): CapabilityItem[] {
  const items = new Map<string, CapabilityItem>();
  for (const item of current) {
    const isKept = ['providers', 'models'].includes(item.category) && !isSquadCapability(item);
    if (isKept && !isMemoryCapability(item)) items.set(item.id, item);
  }
  const listOf = <Entry>(list: readonly Entry[] | undefined): readonly Entry[] =>
    Array.isArray(list) ? list : [];
  const add = ({ item, updates }: Conversion) => {
    const known = items.get(item.id);
    items.set(item.id, known ? withUpdates(known, updates) : item);
  };

  listOf(snapshot.connectedData)
    .filter((entry) => !isMemoryCapability(entry))
    .map(convertData)
    .forEach(add);
  listOf(snapshot.eventSubscriptions).map(convertSubscription).forEach(add);
  listOf(snapshot.skills).map(convertSkill).forEach(add);
  listOf(snapshot.mcpServers).map(convertServer).forEach(add);
  listOf(snapshot.workflows).map(convertWorkflow).forEach(add);

  for (const entry of listOf(snapshot.tools)) {
    const { item, updates } = convertTool(entry);
    const name = entry.name ?? '';
    const isNamed = (title: string) => title.toLowerCase() === name.toLowerCase();
    const known =
      items.get(item.id) ??
      items.get(name) ??
      [...items.values()].find(({ key, title }) => key === item.key || (title !== '' && isNamed(title)));
    if (!known) {
      items.set(item.id, item);
      continue;
    }
    const title = known.title.trim() === '' || isNamed(known.title) ? item.title : known.title;
    items.set(known.id, withUpdates(known, { ...updates, title }));
  }
  return [...items.values()].filter((item) => !isMemoryCapability(item));
}
