import type { AppLocale } from '../../shared/api/locale';
import type { CapabilityKindId } from './declared_capabilities';

const pair = (chinese: string, english: string): Readonly<Record<AppLocale, string>> => ({
  'zh-CN': chinese,
  'en-US': english,
});

export const capabilityLabels: Readonly<Record<CapabilityKindId, Readonly<Record<AppLocale, string>>>> = {
  skill: pair('技能', 'Skills'),
  tool: pair('工具', 'Tools'),
  renderer: pair('渲染器', 'Renderers'),
  provider_driver: pair('模型驱动', 'Model drivers'),
  connector: pair('连接器', 'Connectors'),
  genui: pair('GenUI 组件', 'GenUI components'),
  message_channel: pair('消息通道', 'Message channels'),
  event_channel: pair('事件通道', 'Event channels'),
  deliverable_template: pair('交付物模板', 'Deliverable templates'),
  mcp_server: pair('MCP 服务', 'MCP servers'),
  asset_flow: pair('资产流程', 'Asset flows'),
  connection: pair('连接', 'Connections'),
  provider: pair('模型供应商', 'Model providers'),
  model: pair('模型', 'Models'),
  theme: pair('主题资产', 'Themes'),
  service: pair('常驻服务', 'Background services'),
  channel: pair('通信模块', 'Channel modules'),
  event: pair('事件模块', 'Event modules'),
  ownership: pair('能力归属声明（非已提供资源）', 'Ownership claims (nothing provided)'),
};
