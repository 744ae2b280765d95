/**
 * The Chinese word for something unknown, under `project.unknown`.
 */
export const project = {
  unknown: '未知',
};
