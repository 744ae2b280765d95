/*
 * Holds what the browser view says in its dialogs and notices, in Chinese and in English, and
 * hands both tables to createScreenTexts, which gives back the getter and the hook that the view
 * reads them with. Cancel and confirm are taken from the common catalogs, so a change of wording
 * there shows here too.
 */
import { enUs } from '../../texts/en_us/catalog';
import { createScreenTexts } from '../../texts/screen_texts';
import { zhCn } from '../../texts/zh_cn/catalog';

const chinese = {
  page: '网页',
  pageAsks: '网页消息',
  cancel: zhCn.common.cancel,
  confirm: zhCn.common.confirm,
  suggestions: '建议',
  leaveQuestion: '离开此网页？你输入的内容可能不会保存。',
  leave: '离开',
  stay: '留在此页',
  filesQuestion: '此网页想保存更多文件：',
  allow: '允许',
  refuse: '不允许',
  resendQuestion: '要重新加载此网页，需要再次发送你输入的内容。订单等操作可能会因此重复。',
  resend: '重新发送',
  saving: '下载已开始',
  saved: '文件已保存',
  unsaved: '下载失败，文件未保存',
  unchosen: '无法选择文件',
};

/**
 * Typed by the Chinese table, so a key that is added to or dropped from one of the two alone fails
 * to compile.
 */
const english: typeof chinese = {
  page: 'Web page',
  pageAsks: 'Message from the page',
  cancel: enUs.common.cancel,
  confirm: enUs.common.confirm,
  suggestions: 'Suggestions',
  leaveQuestion: 'Leave this page? What you have entered may not be saved.',
  leave: 'Leave',
  stay: 'Stay',
  filesQuestion: 'This page wants to save more files:',
  allow: 'Allow',
  refuse: 'Don’t allow',
  resendQuestion:
    'To load this page again, what you have entered has to be sent again. An order, for example, might then be placed twice.',
  resend: 'Send again',
  saving: 'The download has begun',
  saved: 'File saved',
  unsaved: 'The download failed, and the file isn’t saved',
  unchosen: 'No files can be chosen',
};

export const { getTexts: getViewTexts, useTexts: useViewTexts } = createScreenTexts({
  'zh-CN': chinese,
  'en-US': english,
});
