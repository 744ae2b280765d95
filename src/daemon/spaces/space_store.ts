import { join } from 'node:path';
import { isRecord } from '../../shared/api/json_record';
import { Refusal } from '../server/refusal';
import { JsonFile } from '../state/json_file';

export interface SpaceRecord {
  id: string;
  name: string;
}

/** The space that clients ask for when they name none. */
const DEFAULT_SPACE_ID = 'spc_default_workstation';

interface SpaceList {
  spaces: SpaceRecord[];
}

const isSpaceList = (value: unknown): value is SpaceList => isRecord(value) && Array.isArray(value.spaces);

export class SpaceStore {
  private readonly file: JsonFile<SpaceList>;

  constructor(folder: string) {
    this.file = new JsonFile(join(folder, 'spaces.json'), isSpaceList, () => ({
      spaces: [{ id: DEFAULT_SPACE_ID, name: '默认空间' }],
    }));
  }

  list(): readonly SpaceRecord[] {
    return this.file.value.spaces;
  }

  require(spaceId: string | null): SpaceRecord {
    const space = this.list().find(({ id }) => id === (spaceId ?? DEFAULT_SPACE_ID));
    if (!space) throw new Refusal('not_found', `Space not found: ${spaceId}`);
    return space;
  }
}
