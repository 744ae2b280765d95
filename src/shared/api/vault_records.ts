/*
 * Types what passes between the interface and its host about the vault, sealed or as local data.
 */
import type { JsonRecord } from './json_record';

/** The sealed vault: only the interface can open it. */
export interface VaultEnvelope {
  ciphertextBase64: string;
  nonceBase64: string;
  updatedAtUnixMs?: number;
}

/**
 * `vault` is unknown, so its shape has to be checked before it is used as a `VaultEnvelope`.
 */
export interface VaultRemoteAnswer {
  success: boolean;
  vault: unknown;
  error?: string;
}

export interface VaultPushAnswer {
  success: boolean;
  updatedAtUnixMs: number;
  error?: string;
}

export interface VaultLocalInput {
  metadata?: JsonRecord;
  providers?: unknown[];
}

export interface VaultSaveAnswer {
  success: boolean;
  error?: string;
}

export interface VaultLocalAnswer {
  success: boolean;
  metadata: unknown;
}
