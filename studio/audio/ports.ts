import { mainThreadRequired } from '@/base/failures'

/** What the mixdown asks of the page that it runs on or for. */
export const audioPorts = {
  /** A worker is given addresses with its composition. */
  resolveMediaUrls: async (_mediaIds: string[]): Promise<Record<string, string>> => ({}),
  /** A whole sound by the browser's own decoder, which no worker has. */
  decodeOnPage: async (
    _src: string,
    _sampleRate: number,
    _signal: AbortSignal,
  ): Promise<Float32Array<ArrayBuffer>[]> => {
    throw mainThreadRequired('audio-context')
  },
}
