import type { AppPort, MenuItem } from '../../../platform/app_port';
import { keysOfRole } from '../../../platform/menu_role_keys';
import type { WindowPort, WindowsPort } from '../../../platform/window_port';
import type { AppLocale } from '../../../shared/api/locale';
import { isDefaultSpaceName } from '../../../shared/api/team_records';
import type { ApplicationMenuEntry, MenuChoice } from '../../../shared/api/window_records';
import { daemonTexts } from '../../common/texts/daemon_texts';
import { nativeTexts } from '../../common/texts/native_texts';

export interface MenuSpace {
  id: string;
  /** As its user wrote it; empty, or that of the default space in any language, where nobody has named it. */
  name: string;
}

interface MenuContext {
  spaces: readonly MenuSpace[];
  onNewWindow(): void;
  onOpenSpace(spaceId: string): void;
}

export interface AuxiliaryWindowOptions {
  title: string;
  iconPath?: string;
  bridgeScriptPath: string;
  partition: string;
  width?: number;
  height?: number;
  minimumWidth?: number;
  minimumHeight?: number;
  backgroundColor?: string;
}

function labelOfSpace(name: string, locale: AppLocale | undefined): string {
  const { unnamedSpace, defaultSpace } = daemonTexts(locale);
  return isDefaultSpaceName(name) ? defaultSpace : name || unnamedSpace;
}

/** The host's hands on windows and on the one application menu. */
export class WindowAdapter {
  private menu: MenuItem[] = [];
  private menuContext: MenuContext = { spaces: [], onNewWindow() {}, onOpenSpace() {} };

  constructor(
    private readonly app: Pick<AppPort, 'getName' | 'setMenu' | 'useMenuItem'>,
    private readonly windows: Pick<WindowsPort, 'create' | 'getFocused'>,
    private readonly operatingSystem: NodeJS.Platform = process.platform,
  ) {}

  createAuxiliaryWindow(options: AuxiliaryWindowOptions): WindowPort {
    return this.windows.create({
      width: 960,
      height: 720,
      minimumWidth: 480,
      minimumHeight: 360,
      backgroundColor: '#0c0f14',
      ...options,
    });
  }

  /** Replaces only the fields that it is given. */
  setApplicationMenuContext(context: Partial<MenuContext>): void {
    this.menuContext = { ...this.menuContext, ...context };
  }

  /** Without a language, in the one that the windows show. */
  buildApplicationMenu(locale?: AppLocale, context: Partial<MenuContext> = {}): void {
    this.setApplicationMenuContext(context);
    const { spaces, onNewWindow, onOpenSpace } = this.menuContext;
    const texts = nativeTexts(locale);
    const isMac = this.operatingSystem === 'darwin';
    const separator: MenuItem = { kind: 'separator' };
    const role = (
      name: Extract<MenuItem, { kind: 'role' }>['role'],
      label: string = texts[name],
    ): MenuItem => ({ kind: 'role', role: name, label });

    this.menu = [
      { kind: 'submenu', label: this.app.getName(), items: [role('about'), separator, role('quit')] },
      {
        kind: 'submenu',
        label: texts.file,
        items: [
          {
            kind: 'action',
            label: texts.fileNewWindow,
            accelerator: isMac ? 'Command+N' : 'Ctrl+N',
            run: () => onNewWindow(),
          },
          ...(spaces.length > 0 ? [separator] : []),
          ...spaces.map(
            ({ id, name }): MenuItem => ({
              kind: 'action',
              label: labelOfSpace(name, locale),
              run: () => onOpenSpace(id),
            }),
          ),
        ],
      },
      {
        kind: 'submenu',
        label: texts.edit,
        items: [
          role('undo'),
          role('redo'),
          separator,
          role('cut'),
          role('copy'),
          role('paste'),
          role('selectAll'),
        ],
      },
      {
        kind: 'submenu',
        label: texts.view,
        items: [
          role('reload'),
          role('forceReload'),
          {
            kind: 'action',
            label: texts.toggleDevTools,
            accelerator: isMac ? 'Alt+Command+I' : 'Ctrl+Shift+I',
            run: (window) => this.toggleDeveloperTools(window ?? this.windows.getFocused()),
          },
          separator,
          role('resetZoom'),
          role('zoomIn'),
          role('zoomOut'),
        ],
      },
      { kind: 'submenu', label: texts.window, items: [role('minimize'), role('zoom'), role('close')] },
    ];
    this.app.setMenu(this.menu);
  }

  describeApplicationMenu(): ApplicationMenuEntry[] {
    const describe = (item: MenuItem): ApplicationMenuEntry => {
      if (item.kind === 'separator') return item;
      if (item.kind === 'submenu') return { ...item, items: item.items.map(describe) };
      const { label } = item;
      if (item.kind === 'action') return { kind: 'item', label, keys: item.accelerator };
      const keys = keysOfRole(item.role, this.operatingSystem)?.label;
      return { kind: 'item', label, keys, ...(item.role === 'about' && { isAbout: true }) };
    };
    return this.menu.map(describe);
  }

  useMenuItem({ path, label }: MenuChoice, window: WindowPort): boolean {
    let items = this.menu;
    let item: MenuItem | undefined;
    for (const place of path) {
      item = items[place];
      items = item?.kind === 'submenu' ? item.items : [];
    }
    if (!item || item.kind === 'separator' || item.label !== label) return false;
    this.app.useMenuItem(item, window);
    return true;
  }

  private toggleDeveloperTools(window: WindowPort | undefined): void {
    if (!window || window.isDestroyed) return;
    if (window.page.areDeveloperToolsOpen()) window.page.closeDeveloperTools();
    else window.page.openDeveloperTools();
  }
}
