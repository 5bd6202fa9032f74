/** What the mixdown asks of the library on the page. A worker is given addresses with its composition. */
export const audioPorts = {
  resolveMediaUrls: async (_mediaIds: string[]): Promise<Record<string, string>> => ({}),
}
