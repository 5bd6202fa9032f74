import type { VideoCodec } from '@quobrix/agent-core/export-formats'
import { LruCache } from '@/base/lru-cache'
import { RequestWorker } from '@/storage/workers/request-worker'

/** The size and the rate of a film with eight bits. */
export type CodecProbe = { width: number; height: number; bitrate: number } | 'ten bits'

const answers = new LruCache<string, VideoCodec[]>({ maxEntries: 100 })
const worker = new RequestWorker<CodecProbe, VideoCodec[]>(
  () => new Worker(new URL('./codec-probe.worker.ts', import.meta.url), { type: 'module' }),
)

/** What the browser encodes, the best first. It starts the encoders to find out, which would hold the page. */
export async function findVideoCodecs(wanted: CodecProbe): Promise<VideoCodec[]> {
  const key = JSON.stringify(wanted)
  const known = answers.get(key)
  if (known) return known
  const codecs = await worker.request(wanted, new AbortController().signal, (answer) => answer)
  answers.set(key, codecs)
  return codecs
}
