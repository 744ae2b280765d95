import { onAnnouncement } from '../stores/announcements';

/** Calls when an agent needs the user in the window's browser, to sign in for example; whatever screen shows. */
export const onBrowserAttention = (callback: () => void): (() => void) =>
  onAnnouncement('browser.attention', ['eventType', 'event', 'topic', 'operation'], ({ event, payload }) => {
    if (event.presentToUser === true || payload?.presentToUser === true) callback();
  });
