/*
 * Tells the user why a request failed and, where something can be done, what to do. A few entries,
 * such as assistantSession, are labels and not reasons. The groups collect the outcomes of one
 * kind of request, and panel and renderer share the names tooLarge, unreachable, empty and
 * unreadable, so the same failure has the same key in both. The limits of 50 and 200 MiB are part
 * of the sentences and have to be changed here along with the checks.
 */
import { createHostTexts } from './host_texts';

/** Why a request of a window could not be served. */
export const requestTexts = createHostTexts({
  'zh-CN': {
    assistantSession: '助理',
    // The three member names stay untranslated, since they are names in the data and not words.
    incompleteModel: (label: string) => `${label} 需要 providerInstanceId/modelId/wireProtocol 三字段齐全。`,
    // Concerns one file, which it names. Five files of 45 MiB each stay below this limit but come
    // to 225 MiB, and for that there is filesTooLarge.
    fileTooLarge: (name: string) => `${name} 超过 50 MiB 上限。`,
    filesTooLarge: '单次上传总大小超过 200 MiB 上限。',
    noFiles: '至少选择一个文件。',
    noCodexLogin: '未能从本机 ~/.codex/auth.json 导入',
    noRelayToken: '未配置',
    providersUnread: '无法读取供应商配置，请重试。',
    noDaemon: '无法连接守护进程，请重试。',
    providerTest: {
      key: '服务拒绝了所填的密钥，请检查。',
      down: '该地址没有服务应答，请确认地址无误、服务已启动。',
      foreign: '该地址的服务没有给出模型列表。请检查地址；如果地址无误，请手动添加模型。',
      certificate:
        '这台电脑不信任该服务的证书，公司网络里常会如此。请把环境变量 NODE_EXTRA_CA_CERTS 设为公司证书文件的路径，然后在菜单里退出应用，再重新启动。',
      unsafe:
        '无法与该服务建立安全连接：证书属于别人，或者现在无效。可能需要先登录当前网络，或者这台电脑的时间不正确。',
    },
    // The sentence promises that the key was not sent on, so it may be used only where the
    // redirect was not followed with the key.
    providerMoved: (origin: string) =>
      `服务要把请求转到另一个地址 ${origin}，密钥没有发往那里。如果这个地址是对的，请填写它。`,
    panel: {
      tooLarge: '面板响应体积超出上限。',
      unreachable: '无法连接守护进程，插件面板暂不可用。',
      actionUnreachable: '无法连接守护进程，动作未执行。',
      empty: '面板内容为空。',
      unreadable: '响应格式无效。',
    },
    renderer: {
      tooLarge: '渲染器响应体积超出上限。',
      unreachable: '无法连接守护进程，插件渲染器暂不可用。',
      toolUnreachable: '无法连接守护进程，工具未执行。',
      empty: '渲染器入口内容为空。',
      unreadable: '守护进程响应格式无效。',
    },
  },
  'en-US': {
    assistantSession: 'Assistant',
    // Names all three members whichever is missing, so the caller needn't find out which one it
    // was.
    incompleteModel: (label: string) => `${label} needs providerInstanceId, modelId and wireProtocol.`,
    // “Larger than” leaves out a file of exactly 50 MiB, as the Chinese sentence does.
    fileTooLarge: (name: string) => `${name} is larger than 50 MiB.`,
    filesTooLarge: 'These files are larger than 200 MiB together. Upload them in parts.',
    noFiles: 'Choose at least one file.',
    noCodexLogin: 'There was nothing to import from ~/.codex/auth.json',
    noRelayToken: 'Not set up',
    providersUnread: 'The providers could not be read. Please try again.',
    noDaemon: 'The daemon can’t be reached. Please try again.',
    providerTest: {
      key: 'The service refused the key. Please check it.',
      down: 'Nobody answers at this address. Check it, and that the service is running.',
      foreign:
        'The service at this address lists no models. Please check the address. If it is right, add the models by hand.',
      certificate:
        'This computer doesn’t trust the certificate of the service, as often in a firm’s network. Set the environment variable NODE_EXTRA_CA_CERTS to the path of the firm’s certificate, then quit the application in its menu and start it again.',
      unsafe:
        'There is no safe connection to the service: its certificate belongs to somebody else, or isn’t valid now. Perhaps this network wants a log-in first, or this computer’s clock is wrong.',
    },
    // The address is shown so that the user can judge it: the key goes there only after they enter
    // it themselves.
    providerMoved: (origin: string) =>
      `The service passes requests on to another address, ${origin}, which didn’t get the key. If that address is right, enter it.`,
    panel: {
      tooLarge: 'The panel’s answer is too large.',
      unreachable: 'The daemon can’t be reached, so the extension’s panel can’t be shown.',
      actionUnreachable: 'The daemon can’t be reached. Nothing was done.',
      empty: 'The panel is empty.',
      unreadable: 'The answer can’t be read.',
    },
    renderer: {
      tooLarge: 'The extension’s answer is too large.',
      unreachable: 'The daemon can’t be reached, so the extension can’t show this.',
      toolUnreachable: 'The daemon can’t be reached. The tool did not run.',
      empty: 'The extension has nothing to show.',
      unreadable: 'The daemon’s answer can’t be read.',
    },
  },
});
