import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { moveSync } from '../../move';
import type { KeyStore } from './keychain_sealer';
import { hasProgram, type ProgramResult, powerShellArguments, runProgramNow } from './system_program';

const ACCOUNT = 'string-sealing';
/** How `security` says that there is no such entry. */
const MAC_NOT_FOUND = 44;

function outputOf(result: ProgramResult): string {
  if (result.code !== 0) throw new Error(result.errors.trim() || `The keychain answered ${result.code}.`);
  return result.output.trim();
}

function createLinuxStore(service: string): KeyStore {
  const attributes = ['service', service, 'account', ACCOUNT];
  return {
    read() {
      const result = runProgramNow('secret-tool', ['lookup', ...attributes]);
      // A missing entry is a failure without a word.
      if (result.code === 1 && result.errors.trim() === '') return undefined;
      return outputOf(result) || undefined;
    },
    write(secret) {
      outputOf(runProgramNow('secret-tool', ['store', `--label=${service}`, ...attributes], secret));
    },
  };
}

function createMacStore(service: string): KeyStore {
  const name = service.replace(/["\\]/g, '');
  return {
    read() {
      const result = runProgramNow('security', ['find-generic-password', '-s', name, '-a', ACCOUNT, '-w']);
      return result.code === MAC_NOT_FOUND ? undefined : outputOf(result);
    },
    write(secret) {
      // As input, because other users can see a program's arguments.
      const command = `add-generic-password -U -s "${name}" -a ${ACCOUNT} -w "${secret}"\n`;
      outputOf(runProgramNow('security', ['-i'], command));
    },
  };
}

/** Windows keeps no secrets but encrypts a file for the user's account. */
function createWindowsStore(path: string): KeyStore {
  const convert = (method: 'Protect' | 'Unprotect', text: string) => {
    const script = `Add-Type -AssemblyName System.Security;
      $bytes = [Convert]::FromBase64String([Console]::In.ReadToEnd().Trim());
      $bytes = [Security.Cryptography.ProtectedData]::${method}($bytes, $null, 'CurrentUser');
      [Convert]::ToBase64String($bytes)`;
    return outputOf(runProgramNow('powershell.exe', powerShellArguments(script), text));
  };
  return {
    read: () => (existsSync(path) ? convert('Unprotect', readFileSync(path, 'utf8')) : undefined),
    write(secret) {
      // Half a key would be taken for one, for ever.
      writeFileSync(`${path}.tmp`, convert('Protect', secret));
      moveSync(`${path}.tmp`, path);
    },
  };
}

/** The keychain of this system, or nothing when it has none. */
export function findKeyStore(service: string, windowsPath: string): KeyStore | undefined {
  if (process.platform === 'darwin') return createMacStore(service);
  if (process.platform === 'win32') return createWindowsStore(windowsPath);
  return hasProgram('secret-tool') ? createLinuxStore(service) : undefined;
}
