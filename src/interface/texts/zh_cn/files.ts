/**
 * The Chinese hint for filtering files by name.
 */
export const files = {
  filter: '筛选文件…',
};
