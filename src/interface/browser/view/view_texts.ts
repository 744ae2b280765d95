import { createScreenTexts } from '../../texts/screen_texts';

const chinese = {
  page: '网页',
  pageAsks: '网页消息',
  cancel: '取消',
  confirm: '确定',
};

const english: typeof chinese = {
  page: 'Web page',
  pageAsks: 'Message from the page',
  cancel: 'Cancel',
  confirm: 'OK',
};

export const { useTexts: useViewTexts } = createScreenTexts({ 'zh-CN': chinese, 'en-US': english });
