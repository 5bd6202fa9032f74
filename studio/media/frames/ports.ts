/** What picking sources needs of the proxies, which hang on the media library; filled at the page's start. */
export const framePorts: {
  /** Null unless the medium has one that is ready. */
  resolveProxyUrl(mediaId: string): string | null
} = { resolveProxyUrl: () => null }
