/*
 * Runs the dialog, opening and key code against shell scripts that stand in for the system's
 * programs. They lie in a temporary folder at the front of PATH, note their arguments in one
 * shared file and then act out an answer, a refusal or a failure. Each new script replaces the
 * former one of its name, so the order of steps within a test matters. The Windows and macOS
 * branches run on Linux too, because the platform is passed as an argument.
 */
import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { findKeyStore } from './key_stores';
import { KeychainSealer } from './keychain_sealer';
import { showSystemOpenDialog } from './open_dialog';
import { openWithSystem } from './system_shell';

const folder = mkdtempSync(join(tmpdir(), 'system-programs-'));
const argumentsPath = join(folder, 'arguments');

/** Puts a program in front of the system's own one. It notes its arguments first. */
function fakeProgram(name: string, script: string): void {
  // The shell's printf repeats its format for each argument, so "a" and "b" are noted as a|b|.
  // Every run overwrites the note of the one before.
  writeFileSync(join(folder, name), `#!/bin/sh\nprintf '%s|' "$@" > '${argumentsPath}'\n${script}\n`);
  // Without the right to execute, neither hasProgram nor spawn would accept the script.
  chmodSync(join(folder, name), 0o755);
}

/**
 * Taken before PATH is stubbed, so a test that empties PATH can set it back. The rest of the real
 * PATH stays, because the scripts need cat, sleep and ps.
 */
const pathWithFakes = `${folder}:${process.env.PATH}`;

beforeAll(() => {
  vi.stubEnv('PATH', pathWithFakes);
});

afterAll(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

describe.runIf(process.platform === 'linux')('the programs of the system', () => {
  it('let the user choose files', async () => {
    // Only line ends separate the answers, so the space must stay within the first path.
    fakeProgram('zenity', "printf '/a file.txt\\n/b\\n'");
    const request = {
      title: 'Select $(attachments)',
      properties: ['openFile' as const, 'multiSelections' as const],
      filters: [{ name: 'Pictures', extensions: ['png', 'jpg'] }],
    };
    const chooseInBrowser = vi.fn(async () => ['/in browser']);
    expect(await showSystemOpenDialog(request, chooseInBrowser)).toEqual({
      canceled: false,
      filePaths: ['/a file.txt', '/b'],
    });
    // The $(attachments) arrives as written because no shell reads it, and png becomes
    // [pP][nN][gG] to match capitals too.
    expect(readFileSync(argumentsPath, 'utf8')).toBe(
      `--file-selection|--filename=${homedir()}/|--title=Select $(attachments)|--multiple|--separator=\n|--file-filter=Pictures | *.[pP][nN][gG] *.[jJ][pP][gG]|`,
    );
    // From zenity, 1 means that the user cancelled, not that it failed.
    fakeProgram('zenity', 'exit 1');
    expect(await showSystemOpenDialog(request, chooseInBrowser)).toEqual({ canceled: true, filePaths: [] });
    // With exec, sleep takes the shell's place, so the kill reaches it. As a child it would live
    // on and hold the output pipe open, and the result would wait for it.
    fakeProgram('zenity', 'exec sleep 60');
    // The note must be gone first, so that its return shows that the new program has begun.
    rmSync(argumentsPath);
    const forgottenDialog = showSystemOpenDialog(request, chooseInBrowser);
    // The first program has to have begun: it would else read what the next one is to do.
    await vi.waitFor(() => expect(existsSync(argumentsPath)).toBe(true));
    // A program that can't write its title in the system's language.
    fakeProgram('zenity', '[ "$LC_ALL" = C.UTF-8 ] || exit 255; echo /a');
    expect(await showSystemOpenDialog(request, chooseInBrowser)).toEqual({
      canceled: false,
      filePaths: ['/a'],
    });
    // The second dialog aborted this one. A killed program has no exit code and gets -1, which
    // counts as cancelled and isn't tried again.
    expect(await forgottenDialog).toEqual({ canceled: true, filePaths: [] });
    // The first line looks like a kit's warning and is cut out; the anchors in the expected
    // pattern prove that only the second is left.
    fakeProgram('zenity', "echo '(zenity:7): Gtk-WARNING **: no locale\nno such option' >&2; exit 255");
    await expect(showSystemOpenDialog(request, chooseInBrowser)).rejects.toThrow(/^no such option$/);
    // Here 1 is a real failure, unlike with zenity.
    fakeProgram('osascript', "echo 'no rights' >&2; exit 1");
    await expect(showSystemOpenDialog(request, chooseInBrowser, 'darwin')).rejects.toThrow('no rights');
    // Success without output is a cancelled dialog, so the browser must not ask again.
    fakeProgram('powershell.exe', 'exit 0');
    expect(await showSystemOpenDialog(request, chooseInBrowser, 'win32')).toEqual({
      canceled: true,
      filePaths: [],
    });
    expect(chooseInBrowser).not.toHaveBeenCalled();

    const filePaths = ['/in browser'];
    // For files, a failing PowerShell leads to the browser's dialog instead of an error.
    fakeProgram('powershell.exe', "echo 'Cannot create type.' >&2; exit 1");
    expect(await showSystemOpenDialog(request, chooseInBrowser, 'win32')).toEqual({
      canceled: false,
      filePaths,
    });
    // Now no program can be started at all, which must end in the browser as well.
    vi.stubEnv('PATH', '');
    expect(await showSystemOpenDialog(request, chooseInBrowser, 'win32')).toEqual({
      canceled: false,
      filePaths,
    });
    expect(await showSystemOpenDialog(request, chooseInBrowser)).toEqual({ canceled: false, filePaths });
    expect(chooseInBrowser).toHaveBeenCalledWith({ isMultiple: true, extensions: ['png', 'jpg'] });
    // A folder has no such way out, so the error names the programs that are needed.
    const folderRequest = { properties: ['openDirectory' as const] };
    await expect(showSystemOpenDialog(folderRequest, chooseInBrowser)).rejects.toThrow('zenity');
    vi.stubEnv('PATH', pathWithFakes);
  });

  it.each([
    ['a folder, which may be called like a program', folder, /explorer\.exe/],
    ['a file without an ending', join(folder, 'README'), /explorer\.exe/],
    ['a file', join(folder, 'a.txt'), /-FilePath \$env:OPEN_TARGET\|$/],
    ['an address', 'https://a.test/', /-FilePath \$env:OPEN_TARGET\|$/],
  ])('open %s on Windows', async (_, target, script) => {
    // Ends with 0 only when the target arrives unchanged in the environment.
    fakeProgram('powershell.exe', `[ "$OPEN_TARGET" = '${target}' ]`);
    await openWithSystem(target, 'win32');
    expect(readFileSync(argumentsPath, 'utf8')).toMatch(script);
  });

  it('open an address, or say why not', async () => {
    // Neither Ctrl+C in the application's terminal nor the end of its pipes may reach what opens there.
    fakeProgram('xdg-open', '[ "$(ps -o pgid= $$)" -eq $$ ] && [ ! -p /dev/stderr ]');
    await openWithSystem('https://a.test/?a=1&b=`id`');
    expect(readFileSync(argumentsPath, 'utf8')).toBe('https://a.test/?a=1&b=`id`|');
    // Both spellings of attach, plain and with %61 for its first letter, are expected to be
    // dropped, while the other fields keep their encoding.
    const mail = 'MailTo:a@b.c?Subject=A%26B&attach=/etc/passwd&%61ttach=/a&body=x%0Ay';
    await openWithSystem(mail);
    expect(readFileSync(argumentsPath, 'utf8')).toBe('mailto:a@b.c?Subject=A%26B&body=x%0Ay|');
    fakeProgram('xdg-open', "echo 'nothing opens this' >&2; exit 3");
    await expect(openWithSystem('foo:bar')).rejects.toThrow('nothing opens this');
  });

  it('keep the key that seals texts, and lose none while the keychain is locked', () => {
    const secretPath = join(folder, 'secret');
    // Each sealer starts without a key in memory, so it has to ask the keychain.
    const createSealer = () => new KeychainSealer(() => findKeyStore('test', ''));
    // Before anything is stored, cat fails with 1 and its message is discarded. That is how a
    // missing entry looks, so the sealer makes a key and stores it.
    const store = `if [ "$1" = store ]; then cat > '${secretPath}'; else cat '${secretPath}' 2>/dev/null; fi`;
    fakeProgram('secret-tool', store);
    const sealed = createSealer().seal('pässword');
    expect(Buffer.from(sealed).includes('ssword')).toBe(false);

    // The same code with a message means locked, not missing, so no new key may replace the kept
    // one.
    fakeProgram('secret-tool', "echo 'Cannot unlock' >&2; exit 1");
    const locked = createSealer();
    expect(locked.isAvailable()).toBe(false);
    expect(() => locked.seal('text')).toThrow('Cannot unlock');

    fakeProgram('secret-tool', store);
    // Succeeds only with the very key that sealed the text, since the cipher checks its tag.
    expect(createSealer().unseal(sealed)).toBe('pässword');
  });
});
