import { setTimeout as wait } from 'node:timers/promises';
import { listOf, textOf } from '../../shared/api/json_record';
import { isText } from '../../shared/api/json_value';
import type {
  ProviderModelObject,
  ProviderTestFailure,
  ProviderTestResult,
} from '../../shared/api/provider_records';
import { inferModelWireProtocol, listsChatModels } from '../../shared/wire_protocol';
import { anyKeyOf, awaitsModels, type ProviderStore, type StoredProvider } from './provider_store';
import { testProvider } from './test_provider';

/** An address may be silent for long. */
const MOST_WAIT_MS = 1500;
/** So long an address is left alone that is silent, wants another key or is no service's. Others may have models any moment. */
const REST_MS = 60_000;

/** Why a provider has no model to talk with: it is switched off, its service has none, or hasn't told any. */
export type Lack = ProviderTestFailure | 'failed' | 'off' | 'models';

interface Attempt {
  /** The provider as it was. */
  asked: string;
  restsUntil: number;
  lack: Lack;
  /** Settles with the answer, or when nobody should wait for it any longer. */
  ended: Promise<unknown>;
}

const describe = (provider: StoredProvider): string => JSON.stringify(provider);

/** Others are for pictures or sound. */
export const isToTalkWith = ({ protocols = [] }: StoredProvider): boolean =>
  protocols.length === 0 || listsChatModels(protocols);

const canBeAsked = (provider: StoredProvider): boolean =>
  awaitsModels(provider) &&
  provider.enabled !== false &&
  provider.authType !== 'oauth' &&
  Boolean(provider.baseUrl?.trim()) &&
  isToTalkWith(provider);

/** A listed model as clients store it, too. */
function describeModel(model: ProviderModelObject, protocols: readonly string[]): ProviderModelObject {
  const ownedBy = textOf(model, 'ownedBy', 'owned_by');
  const nativeEndpoints = listOf(model.nativeEndpoints ?? model.native_endpoints).filter(isText);
  const protocol = inferModelWireProtocol({ ...model, ownedBy, nativeEndpoints }, protocols);
  return { ...model, protocol, source: 'discovered' };
}

/** Finds the models of providers that never had any, mostly as their services didn't run yet when they were added. */
export class AwaitedModels {
  private readonly attempts = new Map<string, Attempt>();

  constructor(
    private readonly providers: ProviderStore,
    private readonly onFound: () => void,
  ) {}

  /** Whether there is any service to be asked. */
  get isOpen(): boolean {
    return this.providers.list().some(canBeAsked);
  }

  /** Resolves when the services have told their models, or after a moment. */
  async find(): Promise<void> {
    let known: readonly StoredProvider[] = [];
    try {
      known = this.providers.list();
    } catch {
      // Whoever needs the providers themselves says that their file is damaged.
    }
    await Promise.all(known.filter(canBeAsked).map((provider) => this.ask(provider)));
  }

  /** The reason why a provider has no model to talk with. */
  lackOf(provider: StoredProvider): Lack {
    if (provider.enabled === false) return 'off';
    return (canBeAsked(provider) && this.attempts.get(provider.name)?.lack) || 'models';
  }

  private ask(provider: StoredProvider): Promise<unknown> {
    const asked = describe(provider);
    const known = this.attempts.get(provider.name);
    if (known?.asked === asked && performance.now() < known.restsUntil) return known.ended;
    const attempt: Attempt = {
      asked,
      restsUntil: Number.POSITIVE_INFINITY,
      lack: 'down',
      ended: Promise.resolve(),
    };
    this.attempts.set(provider.name, attempt);
    const answered = testProvider({ ...provider, providerName: provider.name, key: anyKeyOf(provider) })
      .then((result) => {
        const rests = result.cause === 'key' || result.cause === 'foreign' || result.latencyMs > MOST_WAIT_MS;
        attempt.restsUntil = rests ? performance.now() + REST_MS : 0;
        attempt.lack = result.success ? 'models' : (result.cause ?? 'failed');
        this.keep(provider, result);
      })
      .catch(console.error);
    attempt.ended = Promise.race([answered, wait(MOST_WAIT_MS, undefined, { ref: false })]);
    return attempt.ended;
  }

  private keep(provider: StoredProvider, { modelObjects = [], baseUrl }: ProviderTestResult): void {
    const { name, protocols = [] } = provider;
    const current = this.providers.find(name);
    // The user may have changed it meanwhile.
    if (modelObjects.length === 0 || !current || describe(current) !== describe(provider)) return;
    const found = new Map(modelObjects.map((model) => [model.id, describeModel(model, protocols)]));
    this.providers.save({
      name,
      models: [...found.keys()],
      modelObjects: [...found.values()],
      // The service was found beside the address that was asked.
      ...(baseUrl && { baseUrl }),
    });
    this.onFound();
  }
}
