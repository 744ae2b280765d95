import { type ExternalToast, toast } from 'sonner';
import { type BilingualText, inLocale } from '../texts/bilingual_text';
import { describeFailure, unknownFailure } from '../texts/failure_text';

interface ErrorToastOptions extends Omit<ExternalToast, 'id' | 'description'> {
  description?: string;
}

type ToastType = 'success' | 'error' | 'info' | 'warning';

type ToastId = string | number;

/**
 * Toasts on their way out, each with what shall be shown once it is gone. The list would take a repeat for an update
 * of the leaving toast and lose it.
 */
const leaving = new Map<ToastId, (() => void) | undefined>();
const LEAVING_MS = 350;

function markLeaving(id: ToastId): void {
  if (leaving.has(id)) return;
  leaving.set(id, undefined);
  setTimeout(() => {
    const showAgain = leaving.get(id);
    leaving.delete(id);
    showAgain?.();
  }, LEAVING_MS);
}

/** The same notification raised again refreshes the toast on screen, since it gets the same id. */
function show(type: ToastType, message: string, options: ErrorToastOptions = {}): ToastId {
  const description = options.description || undefined;
  const id = `tessarin:${type}:${message}:${description ?? ''}`;
  const raise = () => {
    toast[type](message, {
      ...options,
      description,
      id,
      onDismiss(shown) {
        markLeaving(id);
        options.onDismiss?.(shown);
      },
      onAutoClose(shown) {
        markLeaving(id);
        options.onAutoClose?.(shown);
      },
    });
  };
  if (leaving.has(id)) leaving.set(id, raise);
  else raise();
  return id;
}

function dismiss(id?: ToastId): ToastId | undefined {
  const ids = id === undefined ? [...leaving.keys(), ...toast.getToasts().map((shown) => shown.id)] : [id];
  for (const each of ids) {
    if (leaving.has(each)) leaving.set(each, undefined);
    else markLeaving(each);
  }
  return toast.dismiss(id);
}

export const notify = {
  success: (message: string, description?: string) => show('success', message, { description }),
  error(message: string, second?: string | ErrorToastOptions | Error) {
    if (second instanceof Error) return show('error', message);
    return show('error', message, typeof second === 'string' ? { description: second } : second);
  },
  info: (message: string, description?: string) => show('info', message, { description }),
  /** Stays until it is dismissed. */
  lasting: (message: string) => show('info', message, { duration: Number.POSITIVE_INFINITY }),
  warning: (message: string, description?: string) => show('warning', message, { description }),
  promise: toast.promise,
  dismiss,
  raw: toast,
};

/** A caught failure in the user's words; the fallback is for one that says nothing. */
export function formatErrorMessage(failure: unknown, fallback = unknownFailure()): string {
  return describeFailure(failure) || fallback;
}

/** Names what couldn't be read, since the reason alone may be that of anything on the screen. */
export const describeReadFailure = (what: BilingualText, failure: unknown): string =>
  inLocale({ zh: `${what.zh}读取失败：`, en: `Couldn’t load ${what.en}: ` }) + formatErrorMessage(failure);

export function toastError(failure: unknown, fallback?: string): string | number {
  return notify.error(formatErrorMessage(failure, fallback));
}
