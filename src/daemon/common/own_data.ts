import { realpathSync } from 'node:fs';
import { relative, sep } from 'node:path';
import { isOpenData } from '../../shared/open_data';
import { isInside } from './contained_path';
import { Refusal } from './refusal';

/** A folder as the system writes it; of what isn't there nothing can lie inside. */
export function findFolder(path: string | undefined): string | null {
  try {
    return path ? realpathSync.native(path) : null;
  } catch {
    return null;
  }
}

/**
 * Tells what is the application's own, also where the user shares a folder that it lies in, as the home folder is. Reads
 * the environment itself, so that no check of a path can do without it.
 */
export function findOwnData(environment = process.env): (place: string) => boolean {
  const dataFolder = findFolder(environment.TESSARIN_DATA_DIR);
  const profile = findFolder(environment.TESSARIN_PROFILE_DIR);
  const projects = findFolder(environment.TESSARIN_PROJECTS_DIR?.trim());
  const namesTo = (place: string) => relative(dataFolder ?? '', place).split(sep);
  const named = projects ? namesTo(projects) : undefined;
  return (place) =>
    (dataFolder !== null && isInside(place, dataFolder) && !isOpenData(namesTo(place), named)) ||
    (profile !== null && isInside(place, profile));
}

/** Whether a folder can't be moved or deleted without taking the application's own data along. */
export const holdsOwnData = (folder: string, environment = process.env): boolean =>
  [environment.TESSARIN_DATA_DIR, environment.TESSARIN_PROFILE_DIR].some((own) => {
    const place = findFolder(own);
    return place !== null && isInside(place, folder);
  });

export const ownData = (errorCode?: string) =>
  new Refusal(
    'permission_denied',
    { zh: '应用自己的数据不能从这里读写。', en: 'The application’s own data can’t be reached from here.' },
    errorCode,
  );
