import { type ExternalToast, toast } from 'sonner';

export interface ErrorToastOptions extends Omit<ExternalToast, 'id' | 'description'> {
  description?: string;
}

type ToastType = 'success' | 'error' | 'info' | 'warning';

/** The same notification raised again refreshes the toast on screen, since it gets the same id. */
function show(type: ToastType, message: string, options: ErrorToastOptions = {}): string | number {
  const description = options.description || undefined;
  const id = `tessarin:${type}:${message}:${description ?? ''}`;
  return toast[type](message, { ...options, description, id });
}

export const notify = {
  success: (message: string, description?: string) => show('success', message, { description }),
  error(message: string, second?: string | ErrorToastOptions | Error) {
    if (second instanceof Error) return show('error', message);
    return show('error', message, typeof second === 'string' ? { description: second } : second);
  },
  info: (message: string, description?: string) => show('info', message, { description }),
  warning: (message: string, description?: string) => show('warning', message, { description }),
  promise: toast.promise,
  dismiss: (id?: string | number) => toast.dismiss(id),
  raw: toast,
};

export function formatErrorMessage(failure: unknown, fallback = 'Unexpected error.'): string {
  const text = failure instanceof Error ? failure.message : failure;
  return typeof text === 'string' && text.trim() ? text : fallback;
}

export function toastError(failure: unknown, fallback?: string): string | number {
  return notify.error(formatErrorMessage(failure, fallback));
}
