/*
 * Keeps the list of spaces in one JSON document and looks them up by id. Reads go through `list`
 * to the value in memory; `ensure` builds a new list and has the document replaced by it.
 */
import { join } from 'node:path';
import { isRecord } from '../../shared/api/json_record';
import { defaultSpaceNames, type SpaceRecord, UNNAMED_SPACE_ID } from '../../shared/api/team_records';
import { inSystemLanguage } from '../common/language';
import { notFound } from '../common/refusal';
import { JsonFile } from '../state/json_file';

/** The space that the windows of this computer work in. */
const LOCAL_SPACE_ID = 'space_default';

interface SpaceList {
  spaces: SpaceRecord[];
}

const isSpaceList = (value: unknown): value is SpaceList => isRecord(value) && Array.isArray(value.spaces);

export class SpaceStore {
  private readonly file: JsonFile<SpaceList>;

  constructor(folder: string) {
    this.file = new JsonFile(join(folder, 'spaces.json'), isSpaceList, () => ({ spaces: [] }));
    // Needs `file` to be set already, since `find` reads it. A local space that is stored keeps
    // its name.
    if (!this.find(LOCAL_SPACE_ID)) this.ensure(LOCAL_SPACE_ID, inSystemLanguage(defaultSpaceNames));
  }

  list(): readonly SpaceRecord[] {
    return this.file.value.spaces;
  }

  require(spaceId: string | null): SpaceRecord {
    const id = spaceId === null || spaceId === UNNAMED_SPACE_ID ? LOCAL_SPACE_ID : spaceId;
    const space = this.find(id);
    if (!space) throw notFound({ zh: '空间', en: 'Space' }, id);
    return space;
  }

  /** Gives a space its name; a space that doesn't exist yet comes into being. */
  ensure(spaceId: string, name: string): SpaceRecord {
    const space = { id: spaceId, name };
    const spaces = this.list().map((other) => (other.id === spaceId ? space : other));
    // `includes` compares by reference: it finds `space` only if the `map` above has put it in the
    // place of one with the same id. Otherwise it goes to the end.
    this.file.replace({ spaces: spaces.includes(space) ? spaces : [...spaces, space] });
    return space;
  }

  private find(spaceId: string): SpaceRecord | undefined {
    return this.list().find(({ id }) => id === spaceId);
  }
}
