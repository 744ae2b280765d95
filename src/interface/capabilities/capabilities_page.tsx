/*
 * Draws the capabilities page, one category at a time. The address decides the category: the tabs
 * change the hash, and the page follows the router. The records come from capabilityCatalog, which
 * is followed while the page is mounted; from them the page forms its entries, the counts on the
 * tabs and the text for an empty list, and hands these to the category's panel. Whatever the user
 * opens is held in a single state, so there is one drawer at a time, and refreshing or adding a
 * provider goes back through the catalog.
 */
import { useStore } from '@nanostores/react';
import { Blocks, Clock, Plus, RotateCw, SearchX } from 'lucide-react';
import { type ReactNode, useEffect, useMemo, useState } from 'react';
import type { ProviderRecord } from '../../shared/api/provider_records';
import { foldText } from '../../shared/folded_text';
import { Button } from '../design/button';
import { EmptyState } from '../design/empty_state';
import { mergeClasses } from '../design/merge_classes';
import { notify } from '../design/notify';
import { SearchField } from '../design/search_field';
import { Tabs, TabsList, TabsTrigger } from '../design/tabs';
import { keepToastsBelow } from '../design/toasts_place';
import { SearchModelsCard, SpaceModelsCard } from '../models/space_models_card';
import { DaemonWait } from '../navigation/daemon_wait';
import { spaceMemoryTabHref } from '../navigation/route_hash';
import { router } from '../navigation/router';
import type { CapabilityItem } from '../providers/capability_item';
import { ProviderBindModal } from '../providers/provider_bind_modal';
import { findProviderByName } from '../providers/workflow_mapping';
import { readModelsAgain } from '../stores/provider_models_event';
import { clearRouteBreadcrumb, setRouteBreadcrumb } from '../stores/route_breadcrumbs';
import { spaceSettingsRead } from '../stores/space_settings_store';
import { appLocale } from '../texts/active_locale';
import { useMessages } from '../texts/message_formatter';
import { capabilityCatalog } from './capability_catalog';
import {
  CAPABILITY_CATEGORIES,
  type CapabilityCategoryId,
  findCategory,
  nameCategory,
} from './capability_categories';
import { countModels, filterItems, formItemId, mergeCapabilityItems } from './capability_entries';
import { useCapabilityTexts } from './capability_texts';
import { ItemDrawer } from './drawers/item_drawer';
import { ProviderDrawer } from './drawers/provider_drawer';
import { SettingsFormDrawer } from './drawers/settings_form_drawer';
import { ExpertsEditor } from './experts/experts_panel';
import { CapabilityCard } from './lists/capability_card';
import { GENUI_COMPONENT_COUNT, GenuiPanel } from './lists/genui_panel';
import { ProviderList } from './lists/provider_list';
import { findFirstModels } from './provider_actions';
import { followOfficialLogins } from './provider_detail/official_logins';
import { providerQuotas } from './provider_quotas';
import type { PluginSettingsFormSpec } from './settings_forms/settings_form_spec';
import { SkillsPanel } from './skills/skills_panel';

/**
 * Changes the address and no state of its own. The page learns of it through the router, so each
 * switch is also a step in the browser's history.
 */
const openCategory = (id: CapabilityCategoryId) => {
  window.location.hash = spaceMemoryTabHref(id);
};
const openProviders = () => openCategory('providers');

/** The provider that the address asks for. */
const readWantedProvider = (): string =>
  new URLSearchParams(window.location.hash.split('?')[1]).get('provider')?.trim().toLowerCase() ?? '';

/** As it was opened: what another window removes stays open with all that was typed, and saving tells of it. */
type OpenDetail =
  | { kind: 'provider'; provider: ProviderRecord }
  | { kind: 'form'; spec: PluginSettingsFormSpec }
  | { kind: 'item'; item: CapabilityItem };

interface CategoryTabsProps {
  current: CapabilityCategoryId;
  /** Of some categories there is none. A number that isn't known yet keeps its room. */
  counts: Readonly<Partial<Record<CapabilityCategoryId, number | undefined>>>;
}

/**
 * The test with "in" asks for the key and not for its value: a count of undefined still draws the
 * empty span, while a category without a key, such as the search models, gets no span at all. So a
 * number that arrives late doesn't shift the tabs.
 */
function CategoryTabs({ current, counts }: CategoryTabsProps) {
  const t = useMessages();
  return (
    <Tabs
      value={current}
      onValueChange={(id) => openCategory(findCategory(id).id)}
      data-testid="capability-category-pills"
      className="min-w-none"
    >
      <TabsList aria-label={t('capabilities.title')} className="h-auto! max-w-full flex-wrap justify-start">
        {CAPABILITY_CATEGORIES.map((category) => (
          <TabsTrigger
            key={category.id}
            value={category.id}
            // The panel below belongs to the page, not to the kit.
            aria-controls="capability-panel"
            testid={`capability-pill-${category.id}`}
            data-testid-tab={`capability-tab-${category.id}`}
            className="h-control-xs flex-none px-badge-inset"
          >
            {nameCategory(category, t)}
            {category.id in counts && (
              <span className="min-w-icon-2xs text-2xs text-muted-foreground tabular-nums">
                {counts[category.id]}
              </span>
            )}
          </TabsTrigger>
        ))}
      </TabsList>
    </Tabs>
  );
}

/**
 * Reads everything on the page anew for the refresh button and reports success only if both reads
 * ended without an error. On a failure no success is told; what the catalog couldn't read shows as
 * the alert above the panel.
 */
async function refresh(refreshedText: string): Promise<void> {
  readModelsAgain();
  await Promise.all([capabilityCatalog.refresh(), spaceSettingsRead.retry()]);
  // Looked up after the wait, since the catalog's refresh resolves on failure too and leaves the
  // error in its state. Asked any earlier, this would tell of the read before.
  const failures = [capabilityCatalog.state.get().loadError, spaceSettingsRead.known.get().error];
  if (failures.every((failure) => failure === null)) notify.success(refreshedText);
}

interface ItemGridProps {
  items: readonly CapabilityItem[];
  forms: readonly PluginSettingsFormSpec[];
  empty: ReactNode;
  onOpen(detail: OpenDetail): void;
}

/**
 * Draws entries that are filtered already. It has no view on why there are none: the caller passes
 * in what to show then, be it a wait, an empty category or a search without a match.
 */
function ItemGrid({ items, forms, empty, onOpen }: ItemGridProps) {
  if (items.length === 0) return empty;
  return (
    <div
      data-testid="space-capabilities-grid"
      className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,16rem),1fr))] gap-panel"
    >
      {items.map((item) => {
        // An entry made from a settings form is recognized by its id, which formItemId builds in
        // the same way for both. With a form, a click opens the form itself and the card names the
        // extension's package if it has one; without, it opens the plain details.
        const form = forms.find((candidate) => formItemId(candidate) === item.id);
        return (
          <CapabilityCard
            key={item.id}
            item={item}
            reference={(form && item.extensionPackage) || item.id}
            brand={form && form.kind !== 'generic' ? form.kind : undefined}
            onOpen={() => onOpen(form ? { kind: 'form', spec: form } : { kind: 'item', item })}
          />
        );
      })}
    </div>
  );
}

/** The capabilities that the space's agents can draw on: one category at a time, as the address says. */
export function SpaceMemoryPage() {
  const t = useMessages();
  const texts = useCapabilityTexts();
  const locale = useStore(appLocale);
  // The result is used without a check, so findCategory has to give a category for a missing or
  // unknown tab as well.
  const category = findCategory(useStore(router.currentParams).tab);
  const { snapshot, providers, areProvidersRead, drivers, forms, areFormsRead, isLoading, loadError } =
    useStore(capabilityCatalog.state);
  const { value: settings } = useStore(spaceSettingsRead.live);
  // Belongs to the page and not to a category, so the text stays and goes on filtering when the
  // user changes the tab.
  const [searchText, setSearchText] = useState('');
  // One value for every kind of detail, so opening one replaces another. Null means that nothing
  // is open.
  const [detail, setDetail] = useState<OpenDetail | null>(null);
  const [isBinding, setBinding] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the entries are written in the language of the moment.
  const items = useMemo(() => mergeCapabilityItems(snapshot, forms), [snapshot, forms, locale]);
  // Folded once here and handed on, so the lists that filter by it compare with the same text.
  // Blanks alone count as no search, which matters for the choice of the empty text below.
  const search = foldText(searchText.trim());
  const closeDetail = () => setDetail(null);
  const openProvider = (provider: ProviderRecord) => setDetail({ kind: 'provider', provider });

  // The function that follow returns becomes the effect's cleanup, so the listeners go when the
  // page does. The method uses no "this" and can be passed on its own.
  useEffect(capabilityCatalog.follow, []);
  useEffect(followOfficialLogins, []);
  // Returned and not called: the quotas are forgotten when the page is left.
  useEffect(() => providerQuotas.forget, []);
  const categoryName = nameCategory(category, t);
  // Runs again when the category or the language changes the name. The cleanup also runs before
  // each new crumb is set, so an old one never stays behind.
  useEffect(() => {
    setRouteBreadcrumb('space-memory', { onRootClick: openProviders, segments: [{ label: categoryName }] });
    return () => clearRouteBreadcrumb('space-memory');
  }, [categoryName]);

  // An address with a provider opens it once, as soon as it is known.
  const [wantedProvider, setWantedProvider] = useState(readWantedProvider);
  // While the page stays open, a link to another provider changes only the hash, without a new
  // mount. An address that names none sets the wish back to empty.
  useEffect(() => {
    const follow = () => setWantedProvider(readWantedProvider());
    window.addEventListener('hashchange', follow);
    return () => window.removeEventListener('hashchange', follow);
  }, []);
  // Both sides are in lower case: "provider=Flows" is read as "flows" and meets the record
  // "Flows". Until the providers are there nothing is found and the wish is kept, so a later
  // render can still fulfil it.
  const wanted = wantedProvider && providers.find(({ name }) => name.toLowerCase() === wantedProvider);
  // Sets state during the render, which React allows for a component's own state and answers with
  // another render at once. The cleared wish is what ends this; without it the render would repeat
  // without end, and closing the drawer would open it again.
  if (wanted) {
    setWantedProvider('');
    openProvider(wanted);
  }

  // A zero is only told once the daemon has answered.
  const isRead = (id: CapabilityCategoryId) => snapshot !== null && (areFormsRead || id !== 'connections');
  // Gives undefined for a zero that may only mean "not read yet". With 0 and false the tab stays
  // without a number, with 0 and true it shows 0, and with 3 it shows 3 either way.
  const tell = (count: number, isKnown: boolean) => (count > 0 || isKnown ? count : undefined);
  // Counts without the search text, so the numbers on the tabs stay the same while the user types.
  // The connections also wait for the extensions, whose settings forms are among the entries; with
  // the snapshot alone, a zero there could be wrong.
  const countItems = (id: CapabilityCategoryId) => tell(filterItems(items, id, '').length, isRead(id));
  // The search models have no key here, because CategoryTabs keeps room for each key. The
  // components of genui are a fixed number and need no read.
  const counts = {
    providers: tell(providers.length, areProvidersRead),
    models: tell(countModels(providers), areProvidersRead),
    experts: tell(Object.keys(settings?.experts ?? {}).length, settings !== null),
    genui: GENUI_COMPONENT_COUNT,
    skills: countItems('skills'),
    mcp: countItems('mcp'),
    connections: countItems('connections'),
    events: countItems('events'),
    tools: countItems('tools'),
  };
  // The cards of these two categories take no search text. They therefore have no search row, and
  // the refresh button moves up beside the tabs.
  const hasSearch = category.id !== 'models' && category.id !== 'search';
  // The other categories keep the height of their content through shrink-0. These two may be made
  // smaller by the space there is, which both the page and the tab panel have to allow.
  const fillsPage = category.id === 'skills' || category.id === 'genui';
  // Stands in for entries that aren't known. After a failure nothing is on its way, so it says
  // that instead of showing a wait; the alert above has the cause and the button to read again.
  const unread = loadError ? (
    <p className="m-auto text-muted-foreground text-sm">{texts.unknownYet}</p>
  ) : (
    <DaemonWait>{texts.loading}</DaemonWait>
  );
  // The order of the cases matters. An unread category comes first, so a search typed before the
  // answer doesn't claim that nothing matches. After that, an empty search means that the category
  // itself is empty, and any other text means that the search excluded everything.
  const nothing = !isRead(category.id) ? (
    unread
  ) : search === '' ? (
    <EmptyState
      testid="space-capabilities-empty"
      icon={Blocks}
      heading={texts.noneYet}
      hint={texts.noneYetHint}
    >
      <Button variant="outline" size="sm" onClick={() => router.navigate('extensions')}>
        {texts.openExtensions}
      </Button>
    </EmptyState>
  ) : (
    <EmptyState
      testid="space-capabilities-empty"
      icon={SearchX}
      heading={texts.noMatch}
      hint={texts.noMatchHint}
    />
  );
  const refreshButton = (
    <Button
      variant="outline"
      size="icon"
      testid="btn-refresh-capabilities"
      title={texts.refresh}
      onClick={() => refresh(texts.refreshed)}
    >
      <RotateCw aria-hidden className={mergeClasses(isLoading && 'animate-spin')} />
      <span className="sr-only">{texts.refresh}</span>
    </Button>
  );

  // Some panels fetch their own records and take only the search text; the skills and the grid get
  // entries that are filtered here. The grid is the default, so a category without a case of its
  // own, such as the tools, is shown as cards.
  function drawCategory(): ReactNode {
    switch (category.id) {
      case 'providers':
        return <ProviderList search={search} onConfigure={openProvider} />;
      case 'models':
        return (
          <SpaceModelsCard
            visibleCategories={['text', 'image', 'video', 'audio', 'music', 'decision']}
            onNavigateToProviders={openProviders}
          />
        );
      case 'search':
        return <SearchModelsCard onNavigateToProviders={openProviders} />;
      case 'experts':
        return <ExpertsEditor search={search} />;
      case 'skills':
        return <SkillsPanel skills={filterItems(items, 'skills', search)} empty={nothing} />;
      case 'genui':
        return <GenuiPanel search={search} empty={nothing} />;
      default:
        return (
          <ItemGrid
            items={filterItems(items, category.id, search)}
            forms={forms}
            empty={nothing}
            onOpen={setDetail}
          />
        );
    }
  }

  // Looks the opened record up again at each render, so the drawer gets what has been read since.
  // If it is gone from the list, the one from the moment of opening is used and the drawer stays.
  function drawDetail(): ReactNode {
    if (detail?.kind === 'provider') {
      // Taken from the record as opened, so it stays the same for as long as the drawer is open.
      // As the key it would otherwise mount the drawer anew after a renaming.
      const { name } = detail.provider;
      return (
        <ProviderDrawer
          // Under another name, too, it keeps what is typed.
          key={name}
          provider={findProviderByName(providers, name) ?? detail.provider}
          categoryId={category.id}
          onClose={closeDetail}
        />
      );
    }
    if (detail?.kind === 'form') {
      // The save tool identifies a form across reads: it finds the current spec and is the key, so
      // a fresh spec reaches the drawer without resetting the fields.
      const { saveTool } = detail.spec;
      const spec = forms.find((form) => form.saveTool === saveTool) ?? detail.spec;
      return <SettingsFormDrawer key={saveTool} spec={spec} onClose={closeDetail} />;
    }
    // An item isn't looked up again and shows as it was when opened. With no detail this gives
    // null, which draws nothing.
    return detail && <ItemDrawer item={detail.item} onClose={closeDetail} />;
  }

  return (
    <div
      data-testid="space-memory-vault-view"
      className={mergeClasses(
        'mx-auto flex w-full max-w-wide flex-1 flex-col gap-panel',
        fillsPage ? 'min-h-none' : 'shrink-0',
      )}
    >
      <header
        ref={keepToastsBelow}
        data-testid="space-memory-vault-header"
        className="flex flex-col gap-card-gap"
      >
        <h1 data-testid="space-capabilities-title" className="sr-only">
          {t('capabilities.title')}
        </h1>
        <p data-testid="space-capabilities-subtitle" className="sr-only">
          {texts.subtitle}
        </p>
        <div className="flex items-start justify-between gap-item-gap">
          <CategoryTabs current={category.id} counts={counts} />
          {!hasSearch && refreshButton}
        </div>
        {hasSearch && (
          <div className="flex items-center gap-item-gap">
            <SearchField
              className="max-w-field flex-1"
              testid="space-memory-search-input"
              aria-label={texts.search}
              placeholder={texts.searchPlaceholder}
              value={searchText}
              onValueChange={setSearchText}
            />
            {refreshButton}
            {category.id === 'events' && (
              <Button
                variant="outline"
                testid="btn-manage-triggers"
                className="ml-auto"
                onClick={() => router.navigate('triggers')}
              >
                <Clock aria-hidden />
                {texts.manageTriggers}
              </Button>
            )}
            {category.id === 'providers' && (
              <Button testid="btn-create-provider" className="ml-auto" onClick={() => setBinding(true)}>
                <Plus aria-hidden />
                {texts.addProvider}
              </Button>
            )}
          </div>
        )}
      </header>
      <div
        id="capability-panel"
        role="tabpanel"
        aria-label={categoryName}
        className={mergeClasses('flex flex-1 flex-col gap-panel', fillsPage && 'min-h-none')}
      >
        {loadError && (
          <div
            role="alert"
            className="flex flex-wrap items-center justify-between gap-item-gap rounded-lg border border-destructive/dim bg-destructive/wash px-card-compact py-card-pad-sm text-destructive-text text-sm"
          >
            <span className="min-w-none select-text break-words">{texts.loadFailed(loadError)}</span>
            <Button variant="outline" size="xs" onClick={capabilityCatalog.refresh}>
              {texts.readAgain}
            </Button>
          </div>
        )}
        {drawCategory()}
      </div>
      {drawDetail()}
      <ProviderBindModal
        open={isBinding}
        onOpenChange={setBinding}
        drivers={drivers}
        onCreate={async ({ title }) => {
          // Comes first, so that the new provider is in the list before the steps that rely on it.
          // If the read fails this throws, and neither the change of category nor the search for
          // models happens.
          await capabilityCatalog.reloadProviders();
          // To go where the user is already would take a step back that leads nowhere.
          if (category.id !== 'providers') openProviders();
          // Awaited, so the promise that the dialog gets lasts until this has ended as well.
          await findFirstModels(title);
        }}
      />
    </div>
  );
}

export default SpaceMemoryPage;
