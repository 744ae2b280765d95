/**
 * The Chinese word for refreshing, under `header.refresh`.
 */
export const header = {
  refresh: '刷新',
};
