/** The page's end of the bridge, which the desktop gives to the page's bridge script. */
export interface PageTransport {
  operatingSystem: string;
  invoke(channel: string, payload: unknown): Promise<unknown>;
  send(channel: string, payload: unknown): void;
  /** The answer removes exactly this registration. */
  subscribe(channel: string, listener: (value: unknown) => void): () => void;
  /** The full path of a file that the page got from a file input or a drop; throws when it has none. */
  getPathForFile(file: object): string;
}
