import { defaultSpaceNames, type SpaceRecord } from '../../shared/api/team_records';
import { inLocale } from '../texts/bilingual_text';
import { refusal, requestOperation } from './bridge_operation';

/** The one space that the windows of this computer work in; its stored name is Chinese in every language. */
export const LOCAL_SPACE: Readonly<SpaceRecord> = { id: 'space_default', name: defaultSpaceNames.zh };

export const unknownSpace = (): Error =>
  new Error(inLocale({ zh: '本机空间不存在。', en: 'This space doesn’t exist on this computer.' }));

export async function listSpaces(): Promise<SpaceRecord[]> {
  return [{ ...LOCAL_SPACE }];
}

export async function loadSpace(spaceId: string): Promise<SpaceRecord> {
  if (spaceId !== LOCAL_SPACE.id) throw unknownSpace();
  return { ...LOCAL_SPACE };
}

/** Gives the space its name; answers the space as the daemon keeps it. */
export const ensureSpace = requestOperation(
  'ensureSpace',
  refusal({
    zh: '本机空间服务仅可通过 tessarin 桌面端访问。',
    en: 'Spaces can only be used in the tessarin desktop application.',
  }),
);
