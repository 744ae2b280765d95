import allinone from '../../shared/extensions/@dravent.allinone/manifest.json';
import feishu from '../../shared/extensions/@dravent.feishu/manifest.json';
import zuli from '../../shared/extensions/@dravent.zuli/manifest.json';
import core from '../../shared/extensions/@tessarin.core/manifest.json';
import cutloom from '../../shared/extensions/@tessarin.cutloom/manifest.json';
import type { ExtensionManifest } from './extension_manifest';

export const coreManifest: ExtensionManifest = core;

/** Extensions to install by their coordinates. Only the manifests are here: none of them runs in this daemon. */
export const shippedManifests: readonly ExtensionManifest[] = [allinone, feishu, zuli, cutloom];

export const coordinateOf = ({ id, version }: ExtensionManifest): string => `${id}@${version}`;
