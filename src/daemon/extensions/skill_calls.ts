/*
 * Answers requests about skills, tool modules, tool servers and asset flows, with the fixed list
 * of scripted skills as its source. Both tables list skills through one function, so methods and
 * search turn up empty together once a configured model answers, while looking up a single skill
 * by its id goes on working. Whatever would change the set of skills is refused. Only the skill
 * channels are stored and can be edited.
 */
import type { CapabilitySkill } from '../../shared/api/capability_records';
import type { JsonRecord } from '../../shared/api/json_record';
import { foldText } from '../../shared/folded_text';
import { inSystemLanguage, type Wording } from '../common/language';
import { notFound, Refusal } from '../common/refusal';
import { optionalText, requiredText } from '../common/request_fields';
import { findAnswering } from '../models/configured_models';
import type { ProviderStore } from '../providers/provider_store';
import { SCRIPTED_PROVIDER } from '../providers/scripted_models';
import { coreSkills } from '../scripts/core_capabilities';
import type { JsonList } from '../state/json_list';
import type { MethodTable, RecordRouteTable } from '../wire/method_table';

interface Parts {
  providers: ProviderStore;
  /**
   * Only `channelId` is asked of a channel; saving keeps the request's other fields as they come.
   */
  skillChannels: JsonList<JsonRecord & { channelId: string }>;
}

/**
 * Takes the wording first and returns the handler, so the refusal is thrown when an entry is
 * called and not while the table is being built.
 */
const withoutSources =
  ({ zh, en }: Wording) =>
  () => {
    throw new Refusal('unimplemented', {
      zh: `替身守护进程不能${zh}。`,
      en: `The stand-in daemon cannot ${en}.`,
    });
  };

/** A skill may be named by its whole id or by the last part of it. */
function requireSkill(id: string) {
  // The first match in list order wins, be it by id or by name, so a name that two skills shared
  // would reach only the earlier one.
  const skill = coreSkills.find((candidate) => candidate.id === id || candidate.name === id);
  if (!skill) throw notFound({ zh: '技能', en: 'Skill' }, id);
  return skill;
}

/** The scripts stand for skills as long as nothing else answers: to a model their words mean nothing. */
export const listSkills = ({ providers }: Pick<Parts, 'providers'>): CapabilitySkill[] =>
  findAnswering(providers.list()) ? [] : [...coreSkills];

/** No others can be installed here. */
export const skillMethods: MethodTable<Parts> = {
  ListSkills: (daemon) => ({ skills: listSkills(daemon) }),
  // The list is worked out anew from the providers at each call, so a refresh has nothing more to
  // do than a listing.
  RefreshSkills: (daemon) => ({ skills: listSkills(daemon) }),

  GetSkillDetail(_daemon, request) {
    const skill = requireSkill(requiredText(request, 'id'));
    // A skill may come without tags, and `join` below would fail without the default.
    const { name, description, tags = [] } = skill;
    const use = inSystemLanguage({
      zh: `选择 ${SCRIPTED_PROVIDER} 的模型，在消息中写下“${tags.join()}”，即可看到：${description}。`,
      en: `Choose a model of ${SCRIPTED_PROVIDER} and write “${name}” in a message to see ${description}.`,
    });
    const content = `---\nname: ${name}\ndescription: ${description}\n---\n\n${use}\n`;
    return { ...skill, content };
  },

  InstallSkill: withoutSources({ zh: '安装技能', en: 'install skills' }),
  RemoveSkill: withoutSources({ zh: '移除自带的技能', en: 'remove its own skills' }),
  ListToolModules: () => ({ modules: [] }),
  InstallToolModule: withoutSources({ zh: '安装工具模块', en: 'install tool modules' }),
  RemoveToolModule: withoutSources({ zh: '移除工具模块', en: 'remove tool modules' }),
  SetToolModuleEnabled: withoutSources({ zh: '启停工具模块', en: 'switch tool modules' }),
};

/**
 * A check for updates still needs a known skill, and answers with its whole id even if the request
 * gave only the last part. It never reports an update, in keeping with the refusal to apply one.
 */
export const skillRoutes: RecordRouteTable<Parts> = {
  'GET /api/v1/extensions/skills/channels': (daemon) => daemon.skillChannels.items,

  'POST /api/v1/extensions/skills/channels/save': (daemon, request) =>
    daemon.skillChannels.put({ ...request, channelId: requiredText(request, 'channelId') }),

  'POST /api/v1/extensions/skills/channels/delete'(daemon, request) {
    // The record is looked up before anything is removed, and its own id is the one that is
    // removed and answered.
    const { channelId } = daemon.skillChannels.require(requiredText(request, 'channelId'));
    daemon.skillChannels.removeWhere((channel) => channel.channelId === channelId);
    return { success: true, channelId };
  },

  'POST /api/v1/extensions/skills/search'(daemon, request) {
    const query = foldText(optionalText(request, 'query') ?? '');
    // The query and the text go through the same folding, or differences that it evens out would
    // keep them from matching.
    const skills = listSkills(daemon).filter(({ name, description }) =>
      foldText(`${name}\n${description}`).includes(query),
    );
    return { skills };
  },

  'POST /api/v1/extensions/skills/check-update': (_daemon, request) => ({
    skillId: requireSkill(requiredText(request, 'skillId')).id,
    updateAvailable: false,
  }),
  'POST /api/v1/extensions/skills/apply-update': withoutSources({ zh: '更新技能', en: 'update skills' }),

  'GET /api/v1/extensions/mcp/config': () => ({ servers: [] }),
  'POST /api/v1/extensions/mcp/start': withoutSources({ zh: '运行工具服务', en: 'run tool servers' }),
  'POST /api/v1/extensions/mcp/stop': withoutSources({ zh: '运行工具服务', en: 'run tool servers' }),
  'GET /api/v1/extensions/assetflow/list': () => [],
  'POST /api/v1/extensions/assetflow/detail'(_daemon, request) {
    // The argument is evaluated first, so a refusal by `requiredText` comes before this one.
    // Otherwise no flow is ever found, which fits the empty list above.
    throw notFound({ zh: '资产流程', en: 'Asset flow' }, requiredText(request, 'flowId'));
  },
};
