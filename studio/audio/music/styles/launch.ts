/*
 * Writes one bar of the launch style into the score, in layers that the section switches on.
 * Kicks, offbeat hats, bass and pad are there in each bar, with kicks and bass halved in sparse
 * ones. Claps, arpeggio and accents need a bar that isn't sparse, sections b and build get extra
 * hats, and the melody is kept for b.
 */
import { clap, crash, hat, kick, openHat } from '../drums'
import type { Score } from '../score'
import { bass, pad, pluck } from '../tones'

const ARPEGGIO = [0, 1, 2, 3, 2, 1, 2, 3]
const MELODY = [
  { beat: 0, step: 4 },
  { beat: 1.5, step: 2 },
  { beat: 2, step: 4 },
  { beat: 3, step: 7 },
]

/** Four on the floor under a bright arpeggio. */
export function playLaunchBar(score: Score, bar: number): void {
  const { beat, energy } = score
  const start = bar * score.bar
  const section = score.sectionOf(bar)
  const isSparse = score.isSparse(bar)
  const isDense = section === 'b' || section === 'build'
  const { tones, voicing, above } = score.chordAt(bar)

  for (let count = 0; count < 4; count++) {
    const at = start + count * beat
    if (!isSparse || count % 2 === 0) score.addKick(at, kick({ gain: 0.85 * energy }))
    if (!isSparse && count % 2 === 1) score.add('drums', at, clap({ gain: 0.55 * energy, pan: 0.05 }))
    score.add('drums', at + beat / 2, hat({ gain: 0.26 * energy, pan: 0.25 }))
    if (!isDense) continue
    for (const part of [0.25, 0.75]) {
      score.add('drums', at + part * beat, hat({ gain: 0.11 * energy, pan: -0.3 }))
    }
  }
  if (!isSparse && bar % 2 === 1) {
    score.add('drums', start + 3.5 * beat, openHat({ gain: 0.22 * energy, pan: 0.3 }))
  }
  if (!isSparse && section !== 'build' && score.isSectionStart(bar)) {
    score.add('drums', start, crash({ gain: 0.22 * energy }))
  }

  for (let eighth = 0; eighth < 8; eighth++) {
    // Leaves the notes on the beat, so the octave jump on the last eighth is heard in full bars
    // only.
    if (isSparse && eighth % 2 === 1) continue
    const pitch = tones[0]! - (eighth === 7 ? 12 : 24)
    // Ends 0.03 s early, so with the bass's release of 0.06 s it runs just 0.03 s into the next
    // eighth.
    const note = { pitch, length: beat / 2 - 0.03, gain: 0.32, cutoff: 300, envelopeAmount: 3 }
    score.add('bass', start + (eighth * beat) / 2, bass(note))
  }
  // Brightens from 1500 Hz in the first bar to 5000 Hz in the last; bar 4 of nine gets 3250 Hz.
  // The lower limit of 1 keeps a piece of one bar from dividing by 0.
  const cutoff = 1500 + (3500 * bar) / Math.max(1, score.bars - 1)
  const held = { length: score.bar - 0.05, gain: 0.24, cutoff, attack: 0.08, release: 0.25, start }
  score.add('music', start, ...pad({ pitches: voicing, ...held }))

  if (!isSparse) {
    for (let sixteenth = 0; sixteenth < 16; sixteenth++) {
      const note = {
        pitch: tones[ARPEGGIO[sixteenth % ARPEGGIO.length]!]! + 12,
        gain: (sixteenth % 4 === 0 ? 0.2 : 0.13) * energy,
        pan: sixteenth % 2 === 0 ? -0.35 : 0.35,
      }
      score.add('lead', start + (sixteenth * beat) / 4, pluck({ ...note, decay: 0.12 }))
    }
  }
  if (section !== 'b') return
  for (const note of MELODY) {
    const voice = pluck({ pitch: above(note.step) + 12, gain: 0.22 * energy, decay: 0.3, brightness: 0.7 })
    score.add('lead', start + note.beat * beat, voice)
  }
}
