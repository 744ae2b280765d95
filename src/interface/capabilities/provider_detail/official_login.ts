import { atom, readonlyType } from 'nanostores';
import { recordOf, textOf } from '../../../shared/api/json_record';
import { formatErrorMessage } from '../../design/notify';
import { changerOf } from '../../stores/change_state';
import { getCapabilityTexts } from '../capability_texts';

interface OfficialLoginState {
  /** The provider's page is about to open. */
  isStarting: boolean;
  isWaiting: boolean;
  /** Some services ask for one on their page, others don't. */
  userCode: string;
  /** The page on which the user confirms the sign-in. */
  address: string;
  error: string | null;
}

interface OfficialLoginSurroundings {
  start(): Promise<unknown>;
  /** The page for the confirmation, unless the provider names another one. */
  address: string;
  open(address: string): Promise<void>;
  /** The daemon has the new account. */
  onComplete(): void;
}

const IDLE: OfficialLoginState = {
  isStarting: false,
  isWaiting: false,
  userCode: '',
  address: '',
  error: null,
};
/** A refusal comes sooner, and nobody needs the page then. */
const OPENING_DELAY_MS = 300;

const pageOf = (address: string): string => address.split('?')[0] ?? '';

/** Why the provider has let nobody in; the service's own words when its code says nothing. */
function describeRefusal(event: unknown): string {
  const { deniedLogin, expiredLogin, failedLogin } = getCapabilityTexts();
  const code = textOf(recordOf(event), 'errorCode', 'code', 'error');
  if (code === 'access_denied') return deniedLogin;
  if (code === 'expired_token') return expiredLogin;
  return textOf(recordOf(event), 'errorMessage', 'message') || failedLogin;
}

/** A sign-in that the user confirms on the provider's own page. */
export function createOfficialLogin(surroundings: OfficialLoginSurroundings) {
  const state = atom(IDLE);
  const change = changerOf(state);
  let openedPage = '';
  let opening: ReturnType<typeof setTimeout> | undefined;

  function openPage(address: string): void {
    clearTimeout(opening);
    change({ isStarting: false, address });
    if (pageOf(address) === openedPage) return;
    openedPage = pageOf(address);
    surroundings.open(address).catch(() => {}); // The address also shows as a link.
  }

  function end(error: string | null = null): void {
    clearTimeout(opening);
    state.set({ ...IDLE, error });
  }

  return {
    state: readonlyType(state),

    /** Takes what the service tells of the sign-in. */
    follow(event: unknown): void {
      const { eventType, prompt } = recordOf(event);
      if (eventType === 'prompt') {
        const details = recordOf(prompt);
        change({ isWaiting: true, userCode: textOf(details, 'userCode'), error: null });
        openPage(textOf(details, 'verificationUriComplete', 'verificationUri') || surroundings.address);
      } else if (eventType === 'error') end(describeRefusal(event));
      else if (eventType === 'success') {
        end();
        surroundings.onComplete();
      }
    },

    async start(): Promise<void> {
      openedPage = '';
      end();
      state.set({ ...IDLE, isStarting: true, isWaiting: true });
      opening = setTimeout(() => openPage(surroundings.address), OPENING_DELAY_MS);
      try {
        await surroundings.start();
      } catch (error) {
        end(formatErrorMessage(error));
      }
    },
  };
}
