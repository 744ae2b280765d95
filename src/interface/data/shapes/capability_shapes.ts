/*
 * Turns what the daemon says about skills, tools, renderers and extensions into records that the
 * interface can read by type. The shapes are built once, when the module loads; a caller runs an
 * exported one on an unknown answer and gets undefined if that is no record at all. Small shapes
 * nest in bigger ones: the same skill shape serves the skill list and the snapshot, and the
 * snapshot's drivers go through the shape of the providers.
 */
import type {
  CapabilitySkill,
  CapabilitySnapshot,
  CapabilityTool,
  CapabilityWorkflow,
  ConnectedData,
  EventSubscription,
  McpServer,
  RendererSpec,
  SpaceCapabilitiesAnswer,
} from '../../../shared/api/capability_records';
import type {
  BundlePreview,
  ExtensionBundle,
  ExtensionOutcome,
  InstalledExtensionDto,
  SkillDetail,
  SkillList,
} from '../../../shared/api/extension_records';
import { driver } from './provider_shapes';
import { anyRecord, each, flag, list, nullable, number, oneOf, record, required, text } from './record_shape';

/**
 * An id of 7 comes out as '7'; null, an object or a missing id gets the fallback, so readers can
 * count on a string.
 */
const name = required(text, '');
const texts = list(text);
const no = required(flag, false);
const named = each(text, 'id', 'name', 'description');
const placement = oneOf('drawer-tab', 'sidebar', 'message-block', 'window');

const skill = record<CapabilitySkill>({
  ...named,
  ...each(text, 'promptTemplate', 'version', 'extensionId', 'targetRoot'),
  tags: texts,
  enabled: flag,
});
export const skillList = record<SkillList>({ skills: list(skill) });
export const skillDetail = record<SkillDetail>({ ...named, content: text });

/**
 * Placements outside the four words fall out: ['sidebar', 'popup'] becomes ['sidebar']. The
 * default isn't compared with that list, so it may name a placement that the list lacks.
 */
const renderer = record<RendererSpec>({
  id: name,
  ...each(text, 'pluginId', 'title', 'titleZh', 'icon', 'entry'),
  surface: oneOf('sandbox-frame', 'native-webview'),
  placements: list(placement),
  defaultPlacement: placement,
  match: record(each(texts, 'schemes', 'extensions', 'mimePrefixes', 'entityTypes')),
  ...each(texts, 'allowedTools', 'permissions'),
});
/**
 * The tools of an MCP server pass untouched, even null, so their reader has to check them. Of the
 * lists set up here only renderers has a key: a renderer with an empty id is dropped, while a
 * skill or server without an id stays.
 */
const snapshot = record<CapabilitySnapshot>({
  connectedData: list(
    record<ConnectedData>({
      ...named,
      ...each(text, 'uriOrPath', 'status', 'dataType', 'category'),
      updatedAtUnixMs: number,
    }),
  ),
  eventSubscriptions: list(
    record<EventSubscription>({
      ...each(text, 'id', 'topicOrRule', 'description', 'subscriptionType'),
      active: flag,
      createdAtUnixMs: number,
    }),
  ),
  skills: list(skill),
  mcpServers: list(
    record<McpServer>({
      ...each(text, 'id', 'name', 'status', 'transport'),
      toolCount: number,
      tools: list((tool) => tool),
    }),
  ),
  workflows: list(
    record<CapabilityWorkflow>({ ...named, status: text, enabled: flag, lastRunAtUnixMs: number }),
  ),
  tools: list(record<CapabilityTool>({ ...named, category: text, sandboxed: flag })),
  providerDrivers: list(driver),
  renderers: list(renderer, 'id'),
});
/**
 * A null snapshot stays null, but one of a wrong kind, such as 5, is left out, so readers have to
 * expect both null and undefined.
 */
export const spaceCapabilities = record<SpaceCapabilitiesAnswer>({ snapshot: nullable(snapshot) });

/**
 * Both spellings of a member are filled on their own, without a look at each other: an answer with
 * only tools_count 4 gets toolsCount 0 beside it.
 */
export const installedExtension = record<InstalledExtensionDto>({
  ...each(name, 'id', 'name', 'version'),
  ...each(no, 'isActive', 'is_active'),
  ...each(required(number, 0), 'toolsCount', 'tools_count'),
  ...each(required(text, null), 'description', 'author', 'path'),
  ...each(required(texts, []), 'loadedTools', 'loaded_tools', 'loadedSkills', 'loaded_skills'),
  settings: required(anyRecord, null),
});

/**
 * Apart from bundleId nothing here has a fallback, so a missing flag stays undefined and isn't the
 * same as false. An archiveSize of '12' is left out, since number doesn't convert strings.
 */
export const bundle = record<ExtensionBundle>({
  bundleId: name,
  ...each(
    text,
    'packageName',
    'displayName',
    'displayTitle',
    'summary',
    'version',
    'installedVersion',
    'availableVersion',
    'status',
    'selectionError',
    'source',
    'coordinate',
    'remoteArchiveUrl',
  ),
  ...each(flag, 'updateAvailable', 'installed', 'selected', 'official'),
  ...each(number, 'archiveSize', 'installedAtUnixMs'),
  ...each(nullable(text), 'description', 'author'),
  ...each(texts, 'categoryTags', 'tags'),
  ...each(anyRecord, 'counts', 'capabilities'),
});
export const bundlePreview = record<BundlePreview>({ previewId: text });
export const extensionOutcome = record<ExtensionOutcome>({ success: flag, errorMessage: text });
