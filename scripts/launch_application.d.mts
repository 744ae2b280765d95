import type { ChildProcess } from 'node:child_process';
import type { Browser, Page } from 'puppeteer-core';

export interface RunningApplication {
  page: Page;
  browser: Browser;
  host: ChildProcess;
  dataDirectory: string;
  profileFolder: string;
  /** What the host printed so far. */
  output: string[];
  /** Ends the application; answers the host's exit code. */
  stop(): Promise<number | null>;
}

export function launchApplication(options?: {
  environment?: Record<string, string>;
  /** A folder to keep between runs; a fresh one is removed at the end. */
  folder?: string;
  hostArguments?: string[];
  /** With `window.tessarinEcho(value)`, which sends a value to the host and back. */
  isTestBuild?: boolean;
}): Promise<RunningApplication>;

export function waitUntilQuiet(page: Page, limit?: number): Promise<void>;
