/**
 * Chinese texts for asset flows, from the empty list to failed loading. No other file of the
 * extensions may repeat a key.
 */
export const assetFlows = {
  assetFlowPath: '路径',
  assetFlowEntry: '入口',
  assetFlowAuthor: '作者',
  assetFlowEmptyTitle: '还没有资产流',
  assetFlowEmptyDesc: '安装包含资产流的扩展包后，会显示在这里。',
  assetFlowSubtitle: '按固定步骤产出资产的流程',
  assetFlowErrorDesc: '此资产流无法读取，请检查其文件。',
  assetFlowLoadFailed: '资产流加载失败，请重试。',
  assetFlowDetailTitle: '资产流详情',
  assetFlowDetailDesc: '查看此资产流的步骤与来源',
  flowWarningTitle: '资产流存在问题',
  loadingAssetFlow: '正在加载资产流…',
};
