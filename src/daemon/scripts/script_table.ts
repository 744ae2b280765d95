import { markdownScripts } from './markdown_scripts';
import type { Script } from './script';
import { toolScripts } from './tool_scripts';
import { turnScripts } from './turn_scripts';

/** Every script, in the order in which the agent lists them. */
export const scripts: readonly Script[] = [...toolScripts, ...turnScripts, ...markdownScripts];
