interface ImportMeta {
  /** Facts about the build, which the bundler writes in. */
  readonly env?: {
    readonly BASE_URL?: string;
    readonly VITE_APP_ENV?: string;
    readonly VITE_APP_VERSION?: string;
  };
}
