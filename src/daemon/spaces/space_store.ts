import { join } from 'node:path';
import { isRecord } from '../server/request_fields';
import { JsonFile } from '../state/json_file';

export interface SpaceRecord {
  id: string;
  name: string;
}

interface SpaceList {
  spaces: SpaceRecord[];
}

const isSpaceList = (value: unknown): value is SpaceList => isRecord(value) && Array.isArray(value.spaces);

export class SpaceStore {
  private readonly file: JsonFile<SpaceList>;

  constructor(folder: string) {
    this.file = new JsonFile(join(folder, 'spaces.json'), isSpaceList, () => ({
      spaces: [{ id: 'space_default', name: '默认空间' }],
    }));
  }

  list(): readonly SpaceRecord[] {
    return this.file.value.spaces;
  }
}
