import { atom, readonlyType } from 'nanostores';
import { hasScheme } from '../../../shared/addresses';
import { changerOf } from '../../stores/change_state';
import { findActiveTab, type InAppBrowser } from '../in_app_browser';
import { readableAddress } from '../readable_address';

interface AddressBarState {
  readonly text: string;
  /** The field shall take the focus with its text selected, ready to be typed over. */
  readonly isSelectionDue: boolean;
}

type Browser = Pick<InAppBrowser, 'state' | 'navigate' | 'newTab'>;

/** An address that names its kind, but none of the web's: the host opens no such page. */
const isForeign = (text: string): boolean =>
  hasScheme(text) && !(URL.canParse(text) && /^https?:/i.test(text));

/** The text in the address field: the active tab's address, unless the user is about to go elsewhere. */
export function createAddressBar(browser: Browser, reportForeign: (address: string) => void) {
  const state = atom<AddressBarState>({ text: '', isSelectionDue: false });
  const change = changerOf(state);
  let shownTab = findActiveTab(browser.state.get());
  let isEditing = false;
  /** A tab is on its way, and what is typed until it shows is for it. */
  let isTabExpected = false;
  let opening: Promise<unknown> | null = null;
  let isTypedAhead = false;
  /** The address that the user is leaving: until the tab shows another one, what was entered stays. */
  let leftUrl: string | null = null;

  const showAddress = () => change({ text: readableAddress(shownTab?.url ?? '') });

  function followActiveTab(): void {
    const tab = findActiveTab(browser.state.get());
    if (tab === shownTab) return;
    const isOtherTab = tab?.id !== shownTab?.id;
    shownTab = tab;
    if (!isOtherTab && tab?.url === leftUrl) return;
    leftUrl = null;
    if (!isOtherTab && isEditing) return;
    if (isTabExpected && isOtherTab) {
      isTabExpected = false;
      isTypedAhead = state.get().text !== '';
      if (!isTypedAhead) showAddress();
      change({ isSelectionDue: true });
      return;
    }
    showAddress();
    if (isEditing) change({ isSelectionDue: true });
  }

  return {
    state: readonlyType(state),

    start(): () => void {
      showAddress();
      return browser.state.subscribe(followActiveTab);
    },

    type: (text: string) => change({ text }),

    /** While the user is in the field, the tab's progress leaves the text alone. */
    setEditing(isEditingNow: boolean): void {
      isEditing = isEditingNow;
    },

    /** Back to where the tab is. */
    reset(): void {
      leftUrl = null;
      showAddress();
      change({ isSelectionDue: true });
    },

    /** Whether what was entered can't be opened here, and waits to be corrected. */
    isRefused: () => isForeign(state.get().text.trim()),

    select: () => change({ isSelectionDue: true }),

    /** Gives the field the focus that is due, and selects its text unless the user goes on writing it. */
    giveFocus(field: HTMLInputElement | null): void {
      field?.focus();
      if (!isTypedAhead) field?.select();
      isTypedAhead = false;
      change({ isSelectionDue: false });
    },

    /** Takes what is typed from now on for the tab that is being opened; that answers whether there is one. */
    async expectTab(openTab: () => Promise<boolean>): Promise<void> {
      isTabExpected = true;
      change({ text: '', isSelectionDue: true });
      const newTab = openTab();
      opening = newTab;
      const isOpen = await newTab;
      if (opening === newTab) opening = null;
      if (isOpen) return;
      isTabExpected = false;
      showAddress();
    },

    async submit(): Promise<void> {
      const text = state.get().text.trim();
      if (opening) await opening;
      if (isForeign(text)) {
        reportForeign(text);
        return;
      }
      if (browser.state.get().tabs.length === 0) {
        await browser.newTab({ url: text });
        return;
      }
      leftUrl = shownTab?.url ?? null;
      try {
        await browser.navigate(text);
      } catch {
        return; // The tab tells why, and the text waits to be corrected.
      }
      leftUrl = null;
      if (!isEditing) showAddress();
    },
  };
}
