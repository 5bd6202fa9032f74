/*
 * Writes one bar of the cinematic style into the score. Bass, pad and plucked ostinato sound in
 * each bar; toms join outside the sparse sections, and snare, hats and a further tom outside
 * section a as well. One value, the drive, rises with the bar number, opens the pad's filter,
 * brightens the ostinato and lifts toms and hats together.
 */
import { hat, snare, tom } from '../drums'
import type { Score } from '../score'
import { heldBass, pad, pluck } from '../tones'

const OSTINATO = [0, 0, 2, 0, 1, 0, 2, 1]
const TOMS = [
  { beat: 0, pitch: 70, pan: -0.1, isKick: true },
  { beat: 1.5, pitch: 82, pan: 0.25, isKick: false },
  { beat: 2, pitch: 70, pan: -0.1, isKick: true },
]

/** Strings that push on and drums that grow from bar to bar. */
export function playCinematicBar(score: Score, bar: number): void {
  const { beat, energy } = score
  const start = bar * score.bar
  const section = score.sectionOf(bar)
  const isSparse = score.isSparse(bar)
  // Starts at 0.35 and is full before the end: of nine bars, bar 4 gets 0.85 and bar 6 already 1.
  // Without the inner limit a piece of one bar would divide 0 by 0.
  const drive = Math.min(1, 0.35 + bar / Math.max(1, score.bars - 1))
  const { tones, voicing } = score.chordAt(bar)
  const root = tones[0]!

  const length = score.bar - 0.05
  score.add('bass', start, heldBass({ pitch: root - 24, length, gain: 0.34, cutoff: 300 }))
  const held = { length, gain: 0.22, cutoff: 1400 + 4200 * drive, attack: 0.25, release: 0.5, start }
  score.add('music', start, ...pad({ pitches: [root - 12, ...voicing], ...held }))

  for (let eighth = 0; eighth < 8; eighth++) {
    const note = {
      pitch: tones[OSTINATO[eighth]!]! - 12,
      gain: 0.18 * energy * (0.6 + 0.4 * drive),
      pan: eighth % 2 === 0 ? -0.3 : 0.3,
    }
    const voice = pluck({ ...note, decay: 0.16, brightness: 0.3 + 0.5 * drive })
    score.add('lead', start + (eighth * beat) / 2, voice)
  }
  if (isSparse) return

  for (const { beat: count, pitch, pan, isKick } of TOMS) {
    const at = start + count * beat
    const voice = tom({ gain: 0.6 * energy * drive, pitch, pan })
    // Only the toms marked as kicks enter the times that other instruments make room for.
    if (isKick) score.addKick(at, voice)
    else score.add('drums', at, voice)
  }
  if (section === 'a') return
  score.add('drums', start + 3 * beat, tom({ gain: 0.45 * energy * drive, pitch: 95, pan: 0.3 }))
  score.add('drums', start + 2 * beat, snare({ gain: 0.25 * energy, decay: 0.14 }))
  for (let sixteenth = 0; sixteenth < 16; sixteenth++) {
    const gain = (sixteenth % 4 === 2 ? 0.14 : 0.07) * energy * drive
    const pan = sixteenth % 2 === 0 ? -0.4 : 0.4
    score.add('drums', start + (sixteenth * beat) / 4, hat({ gain, pan }))
  }
}
