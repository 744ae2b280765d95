/*
 * Puts the design components, panels, composer, conversation and charts on one page, each in the
 * variants and states it can take. Simple components are shown by looping over lists of variant
 * names, so a new variant needs one more entry in its list. Small local sections hold just the
 * state their controls need and share none with each other. Gallery sets the order, adds the theme
 * switch and mounts the toaster once for the whole page, next to the sections that call notify.
 */
import { Bot, Folder, Pencil, Plus, RefreshCw, Settings, SunMoon, Trash2, User } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { AppToaster } from '../design/app_toaster';
import { Avatar, AvatarFallback } from '../design/avatar';
import { Badge } from '../design/badge';
import { BrandMark } from '../design/brand_mark';
import { Button } from '../design/button';
import { Card, CardContent, CardHeader, CardHeading, CardTitle } from '../design/card';
import { Checkbox } from '../design/checkbox';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../design/dialog';
import {
  ChevronDownIcon,
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '../design/dropdown_menu';
import { HelpTooltip } from '../design/help_tooltip';
import { IconButton } from '../design/icon_button';
import { Input } from '../design/input';
import { notify } from '../design/notify';
import { Popover, PopoverContent, PopoverTrigger } from '../design/popover';
import { Select, SelectContent, SelectItem, SelectTrigger } from '../design/select';
import { Separator } from '../design/separator';
import { Switch } from '../design/switch';
import { Tabs, TabsContent, TabsList, TabsTrigger } from '../design/tabs';
import { Textarea } from '../design/textarea';
import { usePanelCollapsed, usePanelWidth } from '../navigation/panels/panel_hooks';
import { PanelResizer } from '../navigation/panels/panel_resizer';
import { AnalyticsSection } from './analytics_section';
import { ComposerSection } from './composer_section';
import { ConversationSection } from './conversation_section';
import './gallery.css';
import { GroupsSection } from './groups_section';
import { MessageText } from './message_text';
import { ToolCardsSection } from './tool_cards_section';

/**
 * Feeds two rows of buttons, one enabled and one disabled, so a new entry appears in both. The
 * const assertion keeps the literal types; as plain strings the names would not fit a variant prop
 * that takes a fixed set. Each name is also the React key and must be unique.
 */
const buttonVariants = [
  'default',
  'outline',
  'secondary',
  'ghost',
  'link',
  'destructive',
  'destructive-outline',
  'destructive-ghost',
] as const;
/**
 * Shown twice by Gallery, first at the default size and then at 2xs with a number in place of the
 * status text.
 */
const badgeVariants = [
  'default',
  'secondary',
  'outline',
  'success',
  'warning',
  'info',
  'destructive',
] as const;
/**
 * Each name selects the look of a card and also serves as its heading and accessible label.
 */
const cardVariants = ['default', 'line', 'warning', 'destructive'] as const;
/**
 * Names of CSS custom properties without the leading dashes: "c1" becomes var(--c1) in a swatch. A
 * name that the styles don't define raises no error and leaves the swatch transparent. The names
 * only go into a string, so they need no const assertion.
 */
const roles = [
  'background',
  'card',
  'popover',
  'muted',
  'accent',
  'accent-soft',
  'border',
  'border-subtle',
  'input',
  'ring',
  'primary',
  'foreground',
  'success',
  'info',
  'warning',
  'warning-strong',
  'destructive',
  'c1',
  'c2',
  'c3',
  'c4',
  'c5',
  'c6',
];

/**
 * Wraps a titled block in the classes that the gallery styles use. The composer section has its
 * own copy, and the analytics and conversation sections write the same markup by hand, so a change
 * to this structure has to be repeated there.
 */
function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="gallery-section">
      <h2>{title}</h2>
      <div className="gallery-rows">{children}</div>
    </section>
  );
}

/**
 * Groups items that belong side by side, and a section may hold several. The cards use it too, for
 * their body text.
 */
const Row = ({ children }: { children: ReactNode }) => <div className="gallery-row">{children}</div>;

/**
 * Goes through one property at a time: variants, the same variants disabled, text sizes, then icon
 * buttons. The text sizes keep to the outline variant, so that size is the only difference between
 * them.
 */
function Buttons() {
  // The four refresh buttons share one tip, so each also gets a label with its size, such as "刷新
  // icon-sm", to tell them apart by accessible name. The two ghost buttons after them pass only a
  // tip.
  return (
    <Section title="Button">
      <Row>
        {buttonVariants.map((variant) => (
          <Button key={variant} variant={variant}>
            {variant}
          </Button>
        ))}
      </Row>
      <Row>
        {buttonVariants.map((variant) => (
          <Button key={variant} variant={variant} disabled>
            {variant}
          </Button>
        ))}
      </Row>
      <Row>
        {(['lg', 'default', 'sm', 'xs', '2xs'] as const).map((size) => (
          <Button key={size} size={size} variant="outline">
            <Plus aria-hidden />
            新建智能体
          </Button>
        ))}
        <Button size="sm" radius="full">
          发送
        </Button>
      </Row>
      <Row>
        {(['icon-lg', 'icon', 'icon-sm', 'icon-xs'] as const).map((size) => (
          <IconButton key={size} size={size} variant="outline" tip="刷新列表" label={`刷新 ${size}`}>
            <RefreshCw aria-hidden />
          </IconButton>
        ))}
        <IconButton variant="ghost" tip="设置">
          <Settings aria-hidden />
        </IconButton>
        <IconButton variant="ghost" tip="删除" disabled>
          <Trash2 aria-hidden />
        </IconButton>
        <HelpTooltip content="用户级偏好保存在本地受限用户配置中，切换空间自动共享。" />
      </Row>
    </Section>
  );
}

/**
 * Shows inputs, selects, checkboxes and switches next to each other at their sizes. The text
 * inputs take default values and keep what is typed themselves, so nothing here has to track it.
 * The address with port 99999 is out of range on purpose, as the content of the invalid field.
 */
function Fields() {
  // The select is controlled, so its choice has to live here; without the setter it would stay on
  // "round". The starting value must match the value of one of the items. The switches marked
  // defaultChecked need no state, while those passed checked are also disabled and stay as they
  // are.
  const [strategy, setStrategy] = useState('round');
  return (
    <Section title="Fields">
      <div className="gallery-grid">
        <Input aria-label="Name" placeholder="请输入用户昵称" />
        <Input aria-label="Small" size="xs" defaultValue="Tessiby" />
        <Input aria-label="Smaller" size="2xs" defaultValue="gpt-5 · 128,000" />
        <Input aria-label="Invalid" aria-invalid defaultValue="127.0.0.1:99999" />
        <Input aria-label="Disabled" disabled defaultValue="不可编辑" />
        <Select value={strategy} onValueChange={setStrategy}>
          <SelectTrigger size="sm" aria-label="路由策略" testid="gallery-select" />
          <SelectContent>
            <SelectItem value="round">轮询 Round robin</SelectItem>
            <SelectItem value="least">最少使用 Least used</SelectItem>
            <SelectItem value="first">固定首个 First account</SelectItem>
          </SelectContent>
        </Select>
        <Textarea aria-label="Text" placeholder="描述这个智能体要做的事…" />
        <Textarea aria-label="Small text" size="xs" defaultValue="一行文字，随内容增高。" />
        <Textarea aria-label="Plain text" variant="plain" placeholder="给助理发消息" />
      </div>
      <Row>
        <Checkbox aria-label="off" />
        <Checkbox aria-label="on" checked />
        <Checkbox aria-label="off, disabled" disabled />
        <Checkbox aria-label="on, disabled" checked disabled />
        <Switch aria-label="off" />
        <Switch aria-label="on" defaultChecked testid="gallery-switch" />
        <Switch aria-label="on, disabled" checked disabled />
        <Switch aria-label="small, off" size="sm" />
        <Switch aria-label="small, on" size="sm" defaultChecked />
      </Row>
    </Section>
  );
}

/**
 * Draws one card per variant with the same content, so that only the variant differs, and then a
 * profile card.
 */
function Cards() {
  // The profile card is written outside the loop because its structure differs: an avatar and a
  // button in the first header, a separator, then a second header with the shimmering text. It
  // passes no variant.
  return (
    <Section title="Card">
      <div className="gallery-grid">
        {cardVariants.map((variant) => (
          <Card key={variant} variant={variant} aria-label={variant}>
            <CardHeader>
              <CardTitle>
                <Bot aria-hidden className="size-icon-xs" />
                <CardHeading>{variant}</CardHeading>
              </CardTitle>
              <Badge size="2xs" variant="outline">
                本机
              </Badge>
            </CardHeader>
            <CardContent>
              <Row>守护进程已连接，运行 3 小时 12 分。</Row>
            </CardContent>
          </Card>
        ))}
        <Card aria-label="profile">
          <CardHeader>
            <CardTitle>
              <Avatar variant="outlined">
                <AvatarFallback>
                  <User aria-hidden />
                </AvatarFallback>
              </Avatar>
              <CardHeading>Tessiby</CardHeading>
            </CardTitle>
            <Button size="xs" variant="secondary">
              编辑
            </Button>
          </CardHeader>
          <Separator />
          <CardHeader>
            <span className="stream-text-shimmer">正在思考 Thinking…</span>
          </CardHeader>
        </Card>
      </div>
    </Section>
  );
}

/**
 * Shows both horizontal styles with the same tabs, then a vertical strip. Each Tabs element keeps
 * its own selection, so equal values such as "overview" in the two strips don't affect each other.
 */
function TabStrips() {
  // A trigger and its content are joined by their value. The "archive" tab is disabled and has no
  // content; enabling it calls for a TabsContent with that value, or choosing it would show
  // nothing.
  return (
    <Section title="Tabs">
      {(['default', 'line'] as const).map((variant) => (
        <Tabs key={variant} defaultValue="overview">
          <TabsList variant={variant} aria-label={variant}>
            <TabsTrigger value="overview">概览</TabsTrigger>
            <TabsTrigger value="members">成员</TabsTrigger>
            <TabsTrigger value="knowledge">Knowledge</TabsTrigger>
            <TabsTrigger value="archive" disabled>
              归档
            </TabsTrigger>
          </TabsList>
          <TabsContent value="overview">3 个目标进行中，12 个任务已完成。</TabsContent>
          <TabsContent value="members">5 名成员</TabsContent>
          <TabsContent value="knowledge">No documents yet.</TabsContent>
        </Tabs>
      ))}
      <Tabs defaultValue="general" orientation="vertical">
        <TabsList aria-label="vertical">
          <TabsTrigger value="general">通用</TabsTrigger>
          <TabsTrigger value="models">模型与提供方</TabsTrigger>
        </TabsList>
        <TabsContent value="general">界面语言与主题。</TabsContent>
        <TabsContent value="models">按类别选择默认模型。</TabsContent>
      </Tabs>
    </Section>
  );
}

/**
 * Collects what opens above the page: a menu, a popover, a dialog and toasts. The menu and popover
 * keep their open state themselves, while the dialog is controlled from here because an ordinary
 * button outside it opens it.
 */
function Layers() {
  // Backs the checkbox item in the menu. It starts checked and changes nothing but its own mark.
  const [showsDone, setShowsDone] = useState(true);
  // The opening button sets this to true, and the dialog reports its own closing through
  // onOpenChange. Without that handler the dialog could not be dismissed, as the state would stay
  // true. The delete button inside has no handler, so pressing it removes nothing.
  const [isDialogOpen, setDialogOpen] = useState(false);
  // Both triggers hand their props to a render function, which has to spread them on the Button;
  // otherwise the button would lose the handlers and attributes that tie it to its layer. The
  // spread follows the other props, so a trigger's value wins where names clash. The error toast
  // shows a nested case: its action sends a second toast.
  return (
    <Section title="Layers">
      <Row>
        <DropdownMenu>
          <DropdownMenuTrigger
            child={({ props }) => (
              <Button variant="outline" testid="gallery-menu" {...props}>
                更多操作
                <ChevronDownIcon aria-hidden />
              </Button>
            )}
          />
          <DropdownMenuContent align="start">
            <DropdownMenuLabel>项目组</DropdownMenuLabel>
            <DropdownMenuItem>
              <Pencil aria-hidden />
              重命名
            </DropdownMenuItem>
            <DropdownMenuItem>
              <Folder aria-hidden />
              打开共享目录
            </DropdownMenuItem>
            <DropdownMenuItem disabled>
              <RefreshCw aria-hidden />
              同步（离线）
            </DropdownMenuItem>
            <DropdownMenuSeparator />
            <DropdownMenuCheckboxItem checked={showsDone} onCheckedChange={setShowsDone}>
              显示已完成
            </DropdownMenuCheckboxItem>
            <DropdownMenuSeparator />
            <DropdownMenuItem variant="destructive">
              <Trash2 aria-hidden />
              删除项目组
            </DropdownMenuItem>
          </DropdownMenuContent>
        </DropdownMenu>
        <Popover>
          <PopoverTrigger
            child={({ props }) => (
              <Button variant="outline" testid="gallery-popover" {...props}>
                自定义时间
              </Button>
            )}
          />
          <PopoverContent align="start" aria-label="自定义时间范围">
            <Input aria-label="开始" type="datetime-local" size="xs" />
          </PopoverContent>
        </Popover>
        <Button variant="outline" testid="gallery-dialog" onClick={() => setDialogOpen(true)}>
          打开对话框
        </Button>
        <Dialog open={isDialogOpen} onOpenChange={setDialogOpen}>
          <DialogContent>
            <DialogHeader>
              <DialogTitle>删除“市场调研”项目组？</DialogTitle>
              <DialogDescription>
                成员的会话与共享文件会一并移除，此操作无法撤销。 This can’t be undone.
              </DialogDescription>
            </DialogHeader>
            <Input aria-label="输入名称以确认" placeholder="输入项目组名称以确认" />
            <DialogFooter showCloseButton>
              <Button variant="destructive">删除</Button>
            </DialogFooter>
          </DialogContent>
        </Dialog>
        <Button variant="secondary" onClick={() => notify.success('已保存', '设置会在下次连接时生效。')}>
          Success
        </Button>
        <Button
          variant="secondary"
          onClick={() =>
            notify.error('无法连接守护进程', {
              action: { label: '重试', onClick: () => notify.info('正在重新连接…') },
            })
          }
        >
          Error
        </Button>
        <Button variant="secondary" onClick={() => notify.warning('磁盘空间不足')}>
          Warning
        </Button>
        <Button variant="secondary" onClick={() => notify.info('Copied to clipboard')}>
          Info
        </Button>
      </Row>
    </Section>
  );
}

/**
 * Shows a side panel that can be dragged wider and collapsed. The hooks read the panel's state and
 * PanelResizer is given the same panel id, which is what connects them; a different id in one
 * place would leave the panel's width deaf to dragging.
 */
function Panels() {
  // The default of 240 is repeated as defaultWidth on the resizer, so change both together.
  const width = usePanelWidth('goal-collab-drawer', 240);
  // While this is true the aside is 28 pixels wide whatever the stored width, which is used again
  // on expanding.
  const isCollapsed = usePanelCollapsed('goal-collab-drawer');
  // The hint relies on React rendering nothing for true: a collapsed panel leaves just the
  // resizer, and an open one shows the text.
  return (
    <Section title="Panel">
      <div className="gallery-panels">
        <aside style={{ width: isCollapsed ? 28 : width }}>
          {isCollapsed || '拖动右侧边缘调整宽度'}
          <PanelResizer
            panelId="goal-collab-drawer"
            side="right"
            defaultWidth={240}
            collapsed={isCollapsed}
          />
        </aside>
      </div>
    </Section>
  );
}

/**
 * Lays out the whole page. Badges and colours are simple loops, so they are written in place
 * instead of having their own component.
 */
export function Gallery() {
  // The theme button toggles the "dark" class on the root element directly, outside React. Nothing
  // re-renders, so a component sees the change only through CSS; the swatches can follow because
  // they refer to variables instead of fixed colours. The choice is not stored here and is gone
  // after a reload.
  return (
    <main className="gallery">
      <header>
        <BrandMark width={20} />
        <h1>tessarin 组件 Components</h1>
        <IconButton
          variant="ghost"
          tip="切换主题"
          testid="gallery-theme"
          onClick={() => document.documentElement.classList.toggle('dark')}
        >
          <SunMoon aria-hidden />
        </IconButton>
      </header>
      <Buttons />
      <Section title="Badge">
        <Row>
          {badgeVariants.map((variant) => (
            <Badge key={variant} variant={variant}>
              {variant} 已连接
            </Badge>
          ))}
        </Row>
        <Row>
          {badgeVariants.map((variant) => (
            <Badge key={variant} variant={variant} size="2xs">
              {variant} 12
            </Badge>
          ))}
        </Row>
      </Section>
      <Fields />
      <Cards />
      <TabStrips />
      <Panels />
      <MessageText />
      <Layers />
      <ToolCardsSection />
      <GroupsSection />
      <ComposerSection />
      <ConversationSection />
      <AnalyticsSection />
      <Section title="Colours">
        <Row>
          {roles.map((role) => (
            <span key={role} className="gallery-swatch">
              <i style={{ background: `var(--${role})` }} />
              {role}
            </span>
          ))}
        </Row>
      </Section>
      <AppToaster />
    </main>
  );
}
