/*
 * Builds the level envelope off the page's thread, decoding stretch by stretch; once a task is
 * unwanted, further stretches yield null and no answer is sent.
 */
import { answerRequests } from '@/storage/workers/answer-requests'
import { buildLevelEnvelope, type LevelTrack } from '@/text/speech/quiet-pauses'
import { decodeMono } from './mono-samples'
import type { SoundLevelsRequest } from './sound-levels'

answerRequests<SoundLevelsRequest, LevelTrack | null>('SoundLevels', async ({ source, spans }, task) => {
  const level = await buildLevelEnvelope(spans, async (start, duration) =>
    task.isWanted() ? decodeMono(source, start, duration) : null,
  )
  if (task.isWanted()) task.answer(level)
})
