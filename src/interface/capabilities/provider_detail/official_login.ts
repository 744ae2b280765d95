import { atom, readonlyType } from 'nanostores';
import { recordOf, textOf } from '../../../shared/api/json_record';
import { formatErrorMessage } from '../../design/notify';

interface OfficialLoginState {
  isWaiting: boolean;
  userCode: string;
  /** Where the code is confirmed. */
  address: string;
  error: string | null;
}

interface OfficialLoginSurroundings {
  start(): Promise<unknown>;
  onEvent(callback: (event: unknown) => void): () => void;
  /** Where the code is confirmed, unless the provider names another page. */
  address: string;
  open(address: string): Promise<void>;
  onComplete(): void;
}

const IDLE: OfficialLoginState = { isWaiting: false, userCode: '', address: '', error: null };

/** A sign-in that the user confirms on the provider's own page. */
export function createOfficialLogin(surroundings: OfficialLoginSurroundings) {
  const state = atom(IDLE);

  function follow(event: unknown): void {
    const { eventType, prompt } = recordOf(event);
    const details = recordOf(prompt);
    const userCode = textOf(details, 'userCode');
    if (eventType === 'prompt' && userCode) {
      const address = textOf(details, 'verificationUriComplete', 'verificationUri') || surroundings.address;
      state.set({ ...state.get(), userCode, address });
      surroundings.open(address).catch(() => {}); // The address also shows as a link.
    }
    if (eventType === 'success') {
      state.set(IDLE);
      surroundings.onComplete();
    }
  }

  return {
    state: readonlyType(state),

    /** Listens until the returned function is called. */
    follow: () => surroundings.onEvent(follow),

    async start(): Promise<void> {
      state.set({ ...IDLE, isWaiting: true });
      try {
        await surroundings.start();
      } catch (error) {
        state.set({ ...IDLE, error: formatErrorMessage(error) });
      }
    },
  };
}
