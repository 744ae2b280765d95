import { enUs } from '../../texts/en_us/catalog';
import { createScreenTexts } from '../../texts/screen_texts';
import { zhCn } from '../../texts/zh_cn/catalog';

const chinese = {
  title: '新建项目组',
  hint: '创建空白项目组。之后添加真实成员，再从成员中指定主理人。',
  name: '项目组名称',
  namePlaceholder: '例如：开放平台客服组、内容创作剧组…',
  folder: '共享目录',
  folderPlaceholder: '选择成员共同存放资产的本机目录',
  pickFolder: '选择目录…',
  pickFolderLabel: '选择共享目录',
  duties: '项目组职责（可选）',
  dutiesPlaceholder: '描述本项目组的核心职责、目标与协作边界…',
  dutiesLabel: '新建项目组职责',
  cancel: zhCn.common.cancel,
  creating: '创建中…',
  create: '创建项目组',
  nameMissing: '项目组名称不能为空。',
  folderMissing: '共享目录不能为空。',
  folderNotThere: '共享目录必须是本机已有目录。',
};

const english: Readonly<typeof chinese> = {
  title: 'New project group',
  hint: 'The group starts empty. Add its members next, then choose the lead among them.',
  name: 'Name',
  namePlaceholder: 'For example: Customer support, Video studio…',
  folder: 'Shared folder',
  folderPlaceholder: 'Where members keep their files',
  pickFolder: 'Choose…',
  pickFolderLabel: 'Choose the shared folder',
  duties: 'Duties (optional)',
  dutiesPlaceholder: 'What the group is for, what it aims at and where its work ends…',
  dutiesLabel: 'Duties of the new project group',
  cancel: enUs.common.cancel,
  creating: 'Creating…',
  create: 'Create group',
  nameMissing: 'The group needs a name.',
  folderMissing: 'The group needs a shared folder.',
  folderNotThere: 'The shared folder must be a folder on this computer.',
};

export const { getTexts: getCreationTexts, useTexts: useCreationTexts } = createScreenTexts({
  'zh-CN': chinese,
  'en-US': english,
});
