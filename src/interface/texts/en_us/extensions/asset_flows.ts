/*
 * English texts for the list and the detail view of asset flows, with separate wording for
 * loading, an empty list, a list that failed to load and a single flow that can't be read. Keys
 * follow the Chinese catalog.
 */
import type { assetFlows as reference } from '../../zh_cn/extensions/asset_flows';

export const assetFlows: typeof reference = {
  assetFlowPath: 'Path',
  assetFlowEntry: 'Entry',
  assetFlowAuthor: 'Author',
  assetFlowEmptyTitle: 'No asset flows yet',
  assetFlowEmptyDesc: 'Install a bundle with asset flows to see them here.',
  assetFlowSubtitle: 'Flows that produce assets in fixed steps',
  assetFlowErrorDesc: 'This asset flow can’t be read. Check its files.',
  assetFlowLoadFailed: 'Couldn’t load the asset flows. Try again.',
  assetFlowDetailTitle: 'Asset flow details',
  assetFlowDetailDesc: 'See this flow’s steps and where it comes from',
  flowWarningTitle: 'This asset flow has problems',
  loadingAssetFlow: 'Loading asset flows…',
};
