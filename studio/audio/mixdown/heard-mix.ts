import { pauseAfterSlice } from '@quobrix/agent-core/event-loop'
import { playedAddresses, playedCompositions, playedTimelines } from '@/media/export/played-timelines'
import type { ExportComposition, MixdownResult } from '@/media/records'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import { RequestWorker } from '@/storage/workers/request-worker'
import { audioPorts } from '../ports'
import type { MixLoudness, MixMetering } from './mix-loudness'
import { decodeInBrowser } from './sound-files'

export interface HeardMixRequest {
  composition: ExportComposition
  /** Of the media whose clips have none. */
  addresses: Record<string, string>
  files: ReadonlyMap<string, Blob>
  /** Absent where the samples are wanted. */
  metering?: MixMetering
}

export type HeardMixAnswer =
  | { type: 'mix'; mix: MixdownResult | null }
  | { type: 'loudness'; loudness: MixLoudness | null }
  | SoundQuestion

/** What only the page can decode; the samples, or why there are none, go to the port. */
interface SoundQuestion {
  type: 'decode'
  src: string
  sampleRate: number
  port: MessagePort
}

export type DecodedOnPage = { channels: Float32Array<ArrayBuffer>[] } | { error: unknown }

const worker = new RequestWorker<HeardMixRequest, HeardMixAnswer>(
  () => new Worker(new URL('./heard-mix.worker.ts', import.meta.url), { type: 'module' }),
)

/** The sound of a composition for a look at it, mixed beside the page; null in silence. */
export function hearMix(composition: ExportComposition, signal: AbortSignal): Promise<MixdownResult | null> {
  return ask(composition, signal, undefined, (answer) => (answer.type === 'mix' ? answer.mix : undefined))
}

/** How loud it is; null when nothing sounds. */
export function hearLoudness(
  composition: ExportComposition,
  metering: MixMetering,
  signal: AbortSignal,
): Promise<MixLoudness | null> {
  return ask(composition, signal, metering, (answer) =>
    answer.type === 'loudness' ? answer.loudness : undefined,
  )
}

async function ask<Result>(
  composition: ExportComposition,
  signal: AbortSignal,
  metering: MixMetering | undefined,
  read: (answer: HeardMixAnswer) => Result | undefined,
): Promise<Result> {
  // To gather thousands of clips has taken a while.
  await pauseAfterSlice()
  const request = { ...(await withFiles(composition)), metering }
  return worker.request(request, signal, (answer) => {
    if (answer.type === 'decode') void decodeFor(answer, signal)
    return read(answer)
  })
}

/** With all that the worker can't look up. */
async function withFiles(composition: ExportComposition): Promise<HeardMixRequest> {
  const compositionById = new Map(playedCompositions(composition).map((played) => [played.id, played]))
  const unresolved = playedTimelines(composition)
    .flatMap(({ items }) => items)
    .flatMap(({ type, mediaId, audioSrc, src }) =>
      mediaId && !audioSrc && !src && (type === 'audio' || type === 'video') ? [mediaId] : [],
    )
  const addresses = await audioPorts.resolveMediaUrls([...new Set(unresolved)])
  const files = ObjectUrlRegistry.filesOf([...playedAddresses(composition), ...Object.values(addresses)])
  return { composition: { ...composition, compositionById }, addresses, files }
}

async function decodeFor({ src, sampleRate, port }: SoundQuestion, signal: AbortSignal): Promise<void> {
  const answer = (decoded: DecodedOnPage, transfer: Transferable[] = []) =>
    port.postMessage(decoded, transfer)
  try {
    const channels = await decodeInBrowser(src, sampleRate, signal)
    answer(
      { channels },
      channels.map(({ buffer }) => buffer),
    )
  } catch (error) {
    answer({ error })
  }
}
