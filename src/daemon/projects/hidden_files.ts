/** What programs leave behind: locks, changes that nobody has saved, and notes on a folder. */
const LEFT_BEHIND = /^\.(?:[~_#].*|(?:.*\.)?sw[a-p]|DS_Store|nfs[\da-f]+|fuse_hidden.*|git)$/i;
const PASSWORD_FILES =
  'env envrc flaskenv dev\\.vars netrc authinfo wgetrc curlrc id_[a-z\\d]+ npmrc yarnrc nuget pypirc my(?:login)?\\.cnf ' +
  's3cfg boto rclone terraformrc clasprc dockercfg dockerconfigjson kube ngrok msmtprc fetchmailrc \\w*history ' +
  'histfile viminfo lesshst';
/** By their names, also in other versions, as `.env.local` is one. */
const WITH_PASSWORDS = new RegExp(
  `^\\.(?:${PASSWORD_FILES.replaceAll(' ', '|')})(?![a-z])|\\.env$|pass|secret|token|credential|authority|cookie`,
  'i',
);
const EXAMPLE = /[._-](?:example|sample|template|dist)$/i;

/** Whether a hidden file belongs to the work in its folder, as `.gitignore` does. */
export const isForWork = (name: string): boolean =>
  name.startsWith('.') && !LEFT_BEHIND.test(name) && (!WITH_PASSWORDS.test(name) || EXAMPLE.test(name));
