/*
 * The words of the chart and its table; the type of the Chinese record makes the English one keep
 * the same keys.
 */
import { createScreenTexts } from '../../texts/screen_texts';

const chinese = {
  time: '时间',
  highest: (name: string) => `${name}（各时段最高值）`,
  mean: (name: string) => `${name}（各时段平均值）`,
};

const english: typeof chinese = {
  time: 'Time',
  highest: (name) => `${name} (highest in each period)`,
  mean: (name) => `${name} (mean of each period)`,
};

export const { useTexts: useChartTexts } = createScreenTexts({ 'zh-CN': chinese, 'en-US': english });
