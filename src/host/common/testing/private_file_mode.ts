/** The mode of a file for its owner alone. On Windows the rights of its folder say that, and modes tell only of writing. */
export const PRIVATE_FILE_MODE = process.platform === 'win32' ? 0o666 : 0o600;
