/*
 * Writes one bar of the corporate style into the score. Shaker, bass, electric piano and pad sound
 * in each bar, so sparse sections lose just the kicks, snares and crash. Sections b and build add
 * a plucked lead on top. Nothing here is drawn at random: the bar number, the chord and the
 * section decide the notes.
 */
import { crash, kick, shaker, snare } from '../drums'
import { openVoicing } from '../harmony'
import type { Score } from '../score'
import { bass, electricPiano, pad, pluck } from '../tones'

const LEAD = [0, 2, 1, 3]

/** A warm electric piano over a light groove. */
export function playCorporateBar(score: Score, bar: number): void {
  const { beat, energy } = score
  const start = bar * score.bar
  const section = score.sectionOf(bar)
  const isSparse = score.isSparse(bar)
  const { tones, voicing } = score.chordAt(bar)

  if (!isSparse) {
    for (const count of [0, 2]) {
      score.addKick(start + count * beat, kick({ gain: 0.7 * energy, decay: 0.13 }))
      score.add('drums', start + (count + 1) * beat, snare({ gain: 0.32 * energy, decay: 0.08 }))
    }
    // A softer pickup in every second bar, added without `addKick`, so its time does not join the
    // kicks and nothing makes room for it.
    if (bar % 2 === 1) score.add('drums', start + 2.75 * beat, kick({ gain: 0.4 * energy, decay: 0.1 }))
    if (section !== 'build' && score.isSectionStart(bar)) {
      score.add('drums', start, crash({ gain: 0.12 * energy, decay: 0.7 }))
    }
  }
  for (let sixteenth = 0; sixteenth < 16; sixteenth++) {
    // The third sixteenth of each beat is louder, which stresses the offbeat eighths.
    const gain = (sixteenth % 4 === 2 ? 0.22 : 0.12) * energy
    score.add('drums', start + (sixteenth * beat) / 4, shaker({ gain, pan: 0.35 }))
  }

  const low = { cutoff: 260, envelopeAmount: 1.5 }
  score.add('bass', start, bass({ pitch: tones[0]! - 24, length: 1.5 * beat, gain: 0.3, ...low }))
  score.add('bass', start + 2 * beat, bass({ pitch: tones[0]! - 24, length: 0.9 * beat, gain: 0.26, ...low }))
  score.add('bass', start + 3 * beat, bass({ pitch: tones[2]! - 24, length: 0.9 * beat, gain: 0.24, ...low }))

  for (const pitch of voicing) {
    const note = { pitch, length: 1.8 * beat, gain: 0.16, velocity: 0.75 }
    score.add('music', start, ...electricPiano(note))
  }
  for (const eighth of [3, 5, 6]) {
    // Adding the bar turns the figure: with four tones, bar 0 plays tones 3, 1, 2 and bar 1 plays
    // 0, 2, 3.
    const pitch = tones[(eighth + bar) % tones.length]! + 12
    const pan = eighth % 2 === 1 ? -0.3 : 0.3
    const note = { pitch, length: beat / 2, gain: 0.12, velocity: 0.55, pan }
    score.add('music', start + (eighth * beat) / 2, ...electricPiano(note))
  }
  const pitches = openVoicing(tones.slice(0, 3))
  const held = { length: score.bar - 0.05, gain: 0.14, cutoff: 3200, attack: 0.3, release: 0.4, start }
  score.add('music', start, ...pad({ pitches, ...held }))

  if (section !== 'b' && section !== 'build') return
  for (let eighth = 0; eighth < 8; eighth++) {
    const note = {
      pitch: tones[LEAD[eighth % LEAD.length]!]! + 12,
      gain: 0.12 * energy,
      pan: eighth % 2 === 0 ? -0.4 : 0.4,
    }
    score.add('lead', start + (eighth * beat) / 2, pluck({ ...note, decay: 0.18, brightness: 0.6 }))
  }
}
