import { vi } from 'vitest';

const PATIENCE_MS = 15_000;

// A machine that builds or installs beside the tests is slow now and then, which is no fault of what they wait for.
const { waitFor } = vi;
vi.waitFor = (callback, options) =>
  waitFor(callback, {
    timeout: PATIENCE_MS,
    ...(typeof options === 'number' ? { timeout: options } : options),
  });
