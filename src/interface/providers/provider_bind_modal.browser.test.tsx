/*
 * Runs the dialog for adding a provider in a browser, from searching a preset to saving, and then
 * opens it a second time. The bridge is scripted: it answers with one existing provider and pushes
 * whatever is upserted into `saved`, where the assertions read it. Rendering and state are built
 * up before the test and taken down after it, because the dialog, the bridge and `saved` live at
 * module or document level.
 */
import { useState } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { ProviderRecord, ProviderSaveInput } from '../../shared/api/provider_records';
import { scriptBridge } from '../data/testing/scripted_bridge';
import '../design/design.css';
import { setAppLocale } from '../stores/locale_store';
import { ProviderBindModal } from './provider_bind_modal';

/**
 * Only the second entry contains "acme", and only in its package, so a search for "ACME" has to
 * look there and ignore case.
 */
const drivers = [
  { driverKey: 'openai', name: 'OpenAI', defaultBaseUrl: 'https://api.openai.com/v1' },
  {
    driverKey: 'clips',
    name: 'Clips',
    extensionPackage: '@acme.video',
    defaultBaseUrl: 'https://clips.test',
    defaultProtocols: ['kie'],
  },
];
const press = (testId: string) => userEvent.click(page.getByTestId(testId));
const fill = (testId: string, text: string) => userEvent.fill(page.getByTestId(testId), text);
let root: Root;
let saved: ProviderSaveInput[];
const onCreate = vi.fn();

/**
 * Holds the open flag as a real caller would, so the dialog can close itself and be opened again
 * by the button.
 */
function Page() {
  const [isOpen, setOpen] = useState(true);
  return (
    <>
      <button type="button" onClick={() => setOpen(true)}>
        open
      </button>
      <ProviderBindModal open={isOpen} onOpenChange={setOpen} drivers={drivers} onCreate={onCreate} />
    </>
  );
}

beforeEach(() => {
  setAppLocale('zh-CN');
  saved = [];
  // The name differs from the typed "taken" in case only, which must still count as a clash.
  scriptBridge({
    getProviderDetails: async () => [{ name: 'Taken' } as ProviderRecord],
    upsertCustomProvider: async (input: ProviderSaveInput) => {
      saved.push(input);
      return { success: true, requiresRestart: false };
    },
  });
  root = createRoot(document.body.appendChild(document.createElement('div')));
  root.render(<Page />);
});

afterEach(() => {
  root.unmount();
  // Also removes what was rendered into the body outside the root's own container.
  document.body.replaceChildren();
});

it('creates a provider, but never in place of another one, and forgets the key', async () => {
  await fill('provider-preset-search', 'ACME');
  await expect.element(page.getByTestId('model-preset-openai')).not.toBeInTheDocument();
  await userEvent.keyboard('{Enter}');
  await fill('input-bind-account-alias', 'taken');
  await fill('input-bind-account-base-url', 'localhost:8188/v1');
  await fill('input-bind-account-token', 'sk-secret');
  await press('btn-save-provider-account');
  await expect.element(page.getByRole('alert')).toHaveTextContent('已有名为「Taken」的供应商');
  // The refusal has to come before anything is sent, not after.
  expect(saved).toEqual([]);

  await fill('input-bind-account-alias', 'Studio');
  await press('btn-save-provider-account');
  await expect.element(page.getByTestId('inline-auth-dialog')).not.toBeInTheDocument();
  expect(saved).toMatchObject([
    {
      name: 'Studio',
      driverKey: 'clips',
      baseUrl: 'http://localhost:8188/v1',
      key: 'sk-secret',
      accounts: [{ alias: 'Clips', key: 'sk-secret' }],
    },
  ]);
  expect(onCreate).toHaveBeenCalledWith(expect.objectContaining({ title: 'Studio', statusText: '已就绪' }));
  // The key may reach the bridge, but neither the created item nor local storage.
  expect(JSON.stringify([onCreate.mock.calls, { ...window.localStorage }])).not.toContain('sk-secret');

  await userEvent.click(page.getByRole('button', { name: 'open' }));
  await press('model-preset-clips');
  await expect.element(page.getByTestId('input-bind-account-token')).toHaveValue('');
});
