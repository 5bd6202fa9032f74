/*
 * Measures the sound that behaviours and expressions react to and keeps the levels for each
 * timeline. `measure` compares the timelines with those of its last call and begins only what is
 * new, while `of` reads levels and `isMeasured` tells whether all have arrived.
 */
import type { AudioEnvelopes, GetKeyframes } from '@/animation/records'
import { audioBehaviourEnvelopes, audioEnvelopeKey } from '@/audio/analysis/behaviour-audio'
import type { ItemKeyframes } from '@/document/records'
import type { CompositionRenderData } from '../records'

type SoundDrivenTimeline = Parameters<typeof audioBehaviourEnvelopes>[0]

interface Measurement {
  /**
   * Equal keys stand for equal sound, so a measurement can be shared.
   */
  key: string
  done: Promise<void>
  /** Once it is done. */
  levels?: AudioEnvelopes
}

interface Listening {
  /** The keys that may follow sound. */
  drivers: readonly ItemKeyframes[]
  measurement: Measurement
}

/** The levels that the layers of each timeline move by; measured anew when it sounds different. */
export class SoundLevels {
  /**
   * Keyed by the identity of the track list, not by its content.
   */
  private listening = new Map<CompositionRenderData['heardTracks'], Listening>()

  constructor(private readonly onUnread: (itemId: string) => void) {}

  /** Resolves when all that this call began is measured; null when it began nothing. */
  measure(timelines: readonly CompositionRenderData[], getKeyframes: GetKeyframes): Promise<unknown> | null {
    // The map is rebuilt on each call, so timelines no longer passed drop out.
    const before = this.listening
    const begun = new Set<Measurement>()
    this.listening = new Map()
    for (const data of timelines) {
      const drivers = driversOf(data, getKeyframes)
      if (drivers.length === 0) continue
      const known = before.get(data.heardTracks)
      // The cheap test: same track list, same key objects in the same order.
      const isSame =
        known?.drivers.length === drivers.length && drivers.every((entry, at) => entry === known.drivers[at])
      if (isSame) {
        this.listening.set(data.heardTracks, known)
        continue
      }
      const timeline = { tracks: data.heardTracks, keyframes: drivers, fps: data.fps }
      const key = audioEnvelopeKey(timeline)
      // An edit may replace the lists without changing the sound; then the old measurement is
      // kept, even one still running.
      const alike = [...before.values()].find(({ measurement }) => measurement.key === key)
      const measurement = alike?.measurement ?? this.begin(timeline, key)
      if (!alike) begun.add(measurement)
      this.listening.set(data.heardTracks, { drivers, measurement })
    }
    // Null does not mean that all is measured, as an earlier call may still be running.
    return begun.size > 0 ? Promise.all([...begun].map(({ done }) => done)) : null
  }

  /** Until then layers stand as in silence. */
  get isMeasured(): boolean {
    // True when nothing listens to sound.
    return [...this.listening.values()].every(({ measurement }) => measurement.levels !== undefined)
  }

  of({ heardTracks }: CompositionRenderData): AudioEnvelopes | undefined {
    return this.listening.get(heardTracks)?.measurement.levels
  }

  private begin(timeline: SoundDrivenTimeline, key: string): Measurement {
    const measurement: Measurement = {
      key,
      done: audioBehaviourEnvelopes(timeline, this.onUnread).then((levels) => {
        // Filled in on the shared object, so each entry that holds it sees the levels.
        measurement.levels = levels
      }),
    }
    return measurement
  }
}

function driversOf(
  { itemsById, keyframesMap }: CompositionRenderData,
  getKeyframes: GetKeyframes,
): ItemKeyframes[] {
  return [...itemsById.keys()].flatMap((itemId) => {
    // The callback's keys come before the stored ones.
    const keyframes = getKeyframes(itemId) ?? keyframesMap.get(itemId)
    return keyframes?.behaviours?.length || keyframes?.expressions?.length ? keyframes : []
  })
}
