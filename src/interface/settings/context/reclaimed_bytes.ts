/**
 * Uses binary units with one decimal: 1536 becomes "1.5 KB", 512 stays "512 B".
 */
export function formatReclaimedBytes(bytes: number): string {
  if (bytes >= 1_048_576) return `${(bytes / 1_048_576).toFixed(1)} MB`;
  return bytes >= 1024 ? `${(bytes / 1024).toFixed(1)} KB` : `${bytes} B`;
}
