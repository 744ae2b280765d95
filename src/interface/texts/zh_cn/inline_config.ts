/**
 * Chinese texts for entering and saving an API key.
 */
export const inlineConfig = {
  keyPlaceholder: '输入 API 密钥',
  activateBtn: '保存并启用',
  reconfigure: '重新配置',
  saved: '已保存',
};
