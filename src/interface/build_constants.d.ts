interface ImportMeta {
  /** What the build knows of itself; the bundler writes the values in. */
  readonly env?: {
    readonly BASE_URL?: string;
    readonly VITE_APP_ENV?: string;
    readonly VITE_APP_VERSION?: string;
  };
}
