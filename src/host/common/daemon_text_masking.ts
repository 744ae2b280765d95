import { redactProxyCredentials } from './proxy_credentials';

const TAIL_CHARS = 1536;
const MINIMUM_TAIL_CHARS = 16;

/** Applied in this order: the whole header goes before the value inside it would. */
const maskingRules: readonly [RegExp, string][] = [
  [/(authorization\s*:\s*)(?:bearer\s+)?[^\r\n,;]+/gi, '$1[REDACTED]'],
  [/\b(bearer)\s+[\w.~+/=-]{6,}/gi, '$1 [REDACTED]'],
  [
    /("(?:daemonToken|bearerToken|pairToken|relayToken|accessToken|refreshToken|apiKey|api_key|clientSecret|client_secret|secret|password|token)"\s*:\s*)"(?:[^"\\]|\\.)*"/gi,
    '$1"[REDACTED]"',
  ],
  [
    /\b((?:TESSARIN_\w*(?:TOKEN|SECRET|KEY|PASSWORD)|(?:daemon|bearer|pair|relay|access|refresh)_?token|api_?key|client_?secret|password|secret)\s*[:=]\s*)(?:"(?:[^"\\]|\\.)*"|'[^']*'|[^\s,;})]+)/gi,
    '$1[REDACTED]',
  ],
  [/\bsk-[\w-]{12,}\b/g, 'sk-[REDACTED]'],
];

/** Hides the credentials in what the daemon printed. */
export function redactSensitiveDaemonText(text: string): string {
  return maskingRules.reduce(
    (masked, [pattern, replacement]) => masked.replace(pattern, replacement),
    redactProxyCredentials(text),
  );
}

/** The masked end of a text, at most as long as the limit. */
export function truncateDaemonLogTail(text: string, maxChars = TAIL_CHARS): string {
  const masked = redactSensitiveDaemonText(text.replaceAll('\r\n', '\n').trim()).trim();
  const limit = Math.max(MINIMUM_TAIL_CHARS, Math.floor(maxChars));
  return masked.length <= limit ? masked : `...${masked.slice(3 - limit).trimStart()}`;
}
