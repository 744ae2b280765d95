import { daemonFailures, failureDetails } from '../../../shared/api/failure';
import { formatErrorMessage } from '../../design/notify';
import { createScreenTexts } from '../../texts/screen_texts';

const { getTexts } = createScreenTexts({
  'zh-CN': {
    notThere: '共享目录必须是本机真实存在的目录，本次未生效。',
    notAbsolute: '共享目录必须是绝对路径，本次未生效。',
    missing: '共享目录不能为空，本次未生效。',
    unavailable: '共享目录当前无法使用，本次未生效。',
  },
  'en-US': {
    notThere: 'The shared folder must exist on this computer. Nothing was changed.',
    notAbsolute: 'The shared folder needs its full path. Nothing was changed.',
    missing: 'The shared folder can’t be empty. Nothing was changed.',
    unavailable: 'The shared folder can’t be used at the moment. Nothing was changed.',
  },
});

type Explanation = keyof ReturnType<typeof getTexts>;

const EXPLANATIONS: Readonly<Record<string, Explanation>> = {
  [daemonFailures.folderNotThere]: 'notThere',
  [daemonFailures.folderNotAbsolute]: 'notAbsolute',
  [daemonFailures.folderMissing]: 'missing',
  [daemonFailures.folderUnavailable]: 'unavailable',
};

/** What went wrong, and what it means for the user where it is about the shared folder. */
export function describeAssetFolderError(failure: unknown): string {
  const explanation = EXPLANATIONS[failureDetails(failure).code ?? ''];
  return explanation ? getTexts()[explanation] : formatErrorMessage(failure);
}
