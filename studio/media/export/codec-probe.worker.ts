/*
 * Answers codec probes in a worker: the words 'ten bits' try one VP9 profile, a size and rate
 * every codec.
 */
import type { VideoCodec } from '@quobrix/agent-core/export-formats'
import { answerRequests } from '@/storage/workers/answer-requests'
import type { CodecProbe } from './codec-probe'
import { probeTenBitCodec, probeVideoCodecs } from './codecs'

answerRequests<CodecProbe, VideoCodec[]>('CodecProbe', async (wanted, task) => {
  task.answer(await (wanted === 'ten bits' ? probeTenBitCodec() : probeVideoCodecs(wanted)))
})
