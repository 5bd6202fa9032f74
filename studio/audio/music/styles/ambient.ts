/*
 * Writes one bar of the ambient style into the score. Held chords and bass begin on even bars and
 * last for two, while each bar sets two soft kicks and leaves its bells to chance. The bells draw
 * from the score's shared random stream, so bars must be played in the same order to give the same
 * piece.
 */
import { kick } from '../drums'
import type { Score } from '../score'
import { bell, heldBass, pad } from '../tones'

const BARS_PER_CHORD = 2
const SKIPPED_BELLS = 0.35

/** Slow chords with a bell here and there. */
export function playAmbientBar(score: Score, bar: number): void {
  const { beat, energy, random } = score
  const start = bar * score.bar
  const { tones, voicing } = score.chordAt(bar)

  if (bar % BARS_PER_CHORD === 0) {
    // With an odd number of bars the last chord has one bar left instead of two.
    const length = Math.min(BARS_PER_CHORD, score.bars - bar) * score.bar - 0.1
    const chord = { length, gain: 0.36, cutoff: 2600, attack: 1.4, release: 2.2, motion: 0.35, start }
    const air = { length, gain: 0.08, cutoff: 9000, attack: 2, release: 2.4, motion: 0.15, start }
    score.add('music', start, ...pad({ pitches: voicing, ...chord }))
    score.add('music', start, ...pad({ pitches: tones.slice(1).map((tone) => tone + 24), ...air }))
    score.add('bass', start, heldBass({ pitch: tones[0]! - 24, length, gain: 0.34 }))
  }
  for (const count of [0, 2]) {
    const at = start + count * beat
    score.addKick(at, kick({ gain: 0.28 * energy, decay: 0.2, tone: 44 }))
    if (random() < SKIPPED_BELLS) continue
    const pitch = tones[Math.floor(random() * tones.length)]! + 24
    const late = random() < 0.5 ? beat / 2 : 0
    const pan = 1.2 * random() - 0.6
    score.add('lead', at + late, bell({ pitch, gain: 0.14 * energy, pan, decay: 1.6 }))
  }
}
