/*
 * Turns each event of the daemon into the pushes that a window should get, which may be none or
 * several, and queues them in that window's own batcher. A payload that is a record is read once,
 * shown to the turn tracker and offered to the session relays and the relay adapter, and only then
 * handled by its name. Other payloads go on as a project event or are tried as a team session.
 * Pushes are queued in the order of these steps, and the batcher folds and sends them.
 */
import { browserRelayBridge } from '../../../shared/api/bridge/browser_relay.bridge';
import { pushesBridge } from '../../../shared/api/bridge/pushes.bridge';
import { isRecord, type JsonRecord } from '../../../shared/api/json_record';
import { normalizeMemberNames } from '../../common/member_names';
import type { WindowBinding } from '../window/window_binding';
import { isWindowUsable, pushToWindow } from '../window/window_push';
import { firstRecord, type HubEvent, readHubEvent } from './hub_event';
import { HubIpcBatcher } from './hub_ipc_batcher';
import { browserFrameChatEvent, taskUpdatedSummary, teamSessionChatEvent } from './relayed_records';
import { RunningTurns } from './running_turns';
import { relaySidebandApprovalEvent, relayTeamSessionChatEvent } from './session_event_relay';

/** How the browser services read the daemon's events about them. */
interface BrowserEventAdapters {
  /**
   * Both adapters return undefined for what they don't report, and then nothing is pushed.
   */
  adaptBrowserSessionStatus(payload: unknown): object | undefined;
  adaptHubBrowserRelayEvent(eventName: string, payload: unknown): object | undefined;
}

/** Decides what each of the daemon's own events becomes in a window. */
export class HubEventRouter {
  /**
   * One batcher for each window, so that pushes of two windows are never folded together. The weak
   * keys let a binding go once nothing else holds it.
   */
  private readonly batchers = new WeakMap<WindowBinding, HubIpcBatcher>();

  constructor(
    private readonly browserEvents: BrowserEventAdapters,
    private readonly runningTurns = new RunningTurns(),
  ) {}

  emitHubEvent(binding: WindowBinding, eventName: string, payload: unknown): void {
    // Comes before the batcher is fetched: after a disposal the map has no entry, and a late event
    // would otherwise create a new batcher for a window that is going away.
    if (!isWindowUsable(binding)) return;
    const batcher = this.getHubIpcBatcher(binding);
    if (isRecord(payload)) this.routeRecord(binding, readHubEvent(eventName, payload), batcher);
    else if (eventName === 'ProjectEventChanged')
      batcher.enqueue(pushesBridge.onProjectEventChanged, payload);
    else this.pushTeamSession(eventName, payload, batcher);
  }

  /** Call once the binding is marked closing: what still waits is dropped. */
  disposeHubIpcBatcher(binding: WindowBinding): void {
    // A flush that is already waiting for the page finds an empty queue afterwards and sends
    // nothing.
    this.batchers.get(binding)?.dispose();
    this.batchers.delete(binding);
  }

  private getHubIpcBatcher(binding: WindowBinding): HubIpcBatcher {
    let batcher = this.batchers.get(binding);
    if (!batcher) {
      batcher = new HubIpcBatcher(
        (entry, payload) => pushToWindow(binding, entry, payload),
        () => binding.window.page.whenTaken(),
      );
      this.batchers.set(binding, batcher);
    }
    return batcher;
  }

  private routeRecord(binding: WindowBinding, event: HubEvent, batcher: HubIpcBatcher): void {
    const { name, payload } = event;
    // Runs once for each call, so an event that is emitted to two windows is noticed twice.
    this.runningTurns.notice(event);
    relayTeamSessionChatEvent(binding, event, batcher);
    relaySidebandApprovalEvent(binding, event, batcher);
    const relayStatus = this.browserEvents.adaptHubBrowserRelayEvent(name, payload);
    if (relayStatus) batcher.enqueue(browserRelayBridge.onStatusChanged, relayStatus);

    switch (name) {
      case 'BrowserSessionChanged':
        this.pushBrowserSession(payload, batcher);
        break;
      case 'QueueUpdated':
        pushQueueState(payload, batcher);
        break;
      case 'ProjectEventChanged':
        batcher.enqueue(
          pushesBridge.onProjectEventChanged,
          normalizeMemberNames(payload, { event: ['eventType'] }),
        );
        // A queue's change can also come as a project event. The window then gets both pushes, the
        // project event first.
        if (payload.event === 'queue_updated' || payload.topic === 'queue_updated') {
          pushQueueState(payload, batcher);
        }
        break;
      case 'task.updated': {
        const task = taskUpdatedSummary(event);
        if (task) batcher.enqueue(pushesBridge.onTaskEvent, task);
        break;
      }
      case 'browser.frame': {
        const envelope = browserFrameChatEvent(event);
        if (envelope) batcher.enqueue(pushesBridge.onChatStreamEvent, envelope);
        // Tests for the type, not for truth, so that running: false is reported too. A frame
        // without the flag says nothing about the session.
        if (typeof payload.running === 'boolean') this.pushBrowserSession(payload, batcher);
        break;
      }
      // Also reached by events that the relays above have already handled, such as text_delta;
      // these make no team session envelope, so they aren't pushed twice.
      default:
        this.pushTeamSession(name, payload, batcher);
    }
  }

  private pushBrowserSession(payload: JsonRecord, batcher: HubIpcBatcher): void {
    const status = this.browserEvents.adaptBrowserSessionStatus(payload);
    if (status) batcher.enqueue(pushesBridge.onBrowserSessionChanged, status);
  }

  private pushTeamSession(eventName: string, payload: unknown, batcher: HubIpcBatcher): void {
    const envelope = teamSessionChatEvent(eventName, payload);
    if (envelope) batcher.enqueue(pushesBridge.onChatStreamEvent, envelope);
  }
}

function pushQueueState(payload: JsonRecord, batcher: HubIpcBatcher): void {
  // The state may be wrapped in a state member or be the payload itself. Without a list of items
  // it is passed on unchanged, and an item that is no record stays as it is. A source_steer_id
  // gains a sourceSteerId beside it.
  const state = firstRecord(payload.state) ?? payload;
  const named: object = Array.isArray(state.items)
    ? {
        ...state,
        items: state.items.map((item: unknown) => (isRecord(item) ? normalizeMemberNames(item) : item)),
      }
    : state;
  batcher.enqueue(pushesBridge.onQueueUpdated, named);
}
