/*
 * Names the capability kinds in Chinese and English. Two kinds borrow their words from the text
 * catalogues, so those labels change along with the catalogues; the others are written out here.
 */
import type { BilingualText } from '../texts/bilingual_text';
import { enUs } from '../texts/en_us/catalog';
import { zhCn } from '../texts/zh_cn/catalog';
import type { CapabilityKindId } from './declared_capabilities';

/**
 * The Record over CapabilityKindId makes the compiler demand a label for a newly added kind and
 * reject a key that is not a kind.
 */
export const capabilityLabels: Readonly<Record<CapabilityKindId, BilingualText>> = {
  skill: { zh: zhCn.extensions.bundleSkills, en: enUs.extensions.bundleSkills },
  tool: { zh: '工具', en: 'Tools' },
  renderer: { zh: '渲染器', en: 'Renderers' },
  provider_driver: { zh: '模型驱动', en: 'Model drivers' },
  connector: { zh: '连接器', en: 'Connectors' },
  genui: { zh: 'GenUI 组件', en: 'GenUI components' },
  message_channel: { zh: '消息通道', en: 'Message channels' },
  event_channel: { zh: '事件通道', en: 'Event channels' },
  deliverable_template: { zh: '交付物模板', en: 'Deliverable templates' },
  mcp_server: { zh: zhCn.extensions.bundleMcp, en: enUs.extensions.bundleMcp },
  asset_flow: { zh: '资产流程', en: 'Asset flows' },
  connection: { zh: '连接', en: 'Connections' },
  provider: { zh: '模型供应商', en: 'Model providers' },
  model: { zh: '模型', en: 'Models' },
  theme: { zh: '主题资产', en: 'Themes' },
  service: { zh: '常驻服务', en: 'Background services' },
  channel: { zh: '通信模块', en: 'Channel modules' },
  event: { zh: '事件模块', en: 'Event modules' },
  ownership: { zh: '能力归属声明（非已提供资源）', en: 'Ownership claims (nothing provided)' },
};
