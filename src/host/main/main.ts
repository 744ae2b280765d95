import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { startHost } from './host_application';
import { createApplicationPlatform } from './open_application';

const codeFolder = dirname(fileURLToPath(import.meta.url));
const platform = createApplicationPlatform(join(codeFolder, '../..'));
void startHost(platform, { codeFolder, commandLine: process.argv.slice(1) });
