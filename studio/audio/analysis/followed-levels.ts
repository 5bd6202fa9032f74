import type { AudioEnvelopes } from '@/animation/records'
import { audioBehaviourEnvelopes, audioEnvelopeKey } from './behaviour-audio'

let latest: { key: string; levels?: AudioEnvelopes } | undefined

/** Reads what the open timeline's layers follow: until a change of its sound is measured, the levels before it. */
export function followSoundLevels(
  timeline: Parameters<typeof audioBehaviourEnvelopes>[0],
): () => AudioEnvelopes | undefined {
  let key: string | undefined
  return () => {
    key ??= audioEnvelopeKey(timeline)
    if (key && latest?.key !== key) {
      const asked = { key, levels: latest?.levels }
      latest = asked
      void audioBehaviourEnvelopes(timeline).then((levels) => {
        asked.levels = levels
      })
    }
    return key ? latest?.levels : undefined
  }
}
