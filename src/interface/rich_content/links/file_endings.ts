import { ATTACHMENT_DIALOG_EXTENSIONS } from '../../../shared/api/attachment_budget';
import { mediaKindFromPath } from '../../resources/media_types';

const OTHER_ENDINGS = ['doc', 'xls', 'ppt', 'odt', 'ods', 'odp', 'rtf', 'zip'];

/** Whether a text ends like a file that people have, and not like a sentence. */
export function hasKnownEnding(text: string): boolean {
  const [, ending = ''] = /\.([a-z\d]+)$/i.exec(text) ?? [];
  const isKnown = [...ATTACHMENT_DIALOG_EXTENSIONS, ...OTHER_ENDINGS].includes(ending.toLowerCase());
  return isKnown || mediaKindFromPath(text) !== 'file';
}
