/*
 * Closes a piece by adding its last notes to the score it is given. playEnding adds the lead-up
 * unless the style is ambient, then the held chord, then the hit, which leaves ambient out as
 * well. All three share the score's finalHit: the lead-up runs towards that moment, while chord
 * and hit begin on it and are sized by the score's ring.
 */
import { crash, kick, snare } from './drums'
import type { Score } from './score'
import { playImpact, playRiser } from './sweeps'
import { bass, bell, electricPiano, pad, pluck } from './tones'

/** Leads up to the final hit and lets it ring out. */
export function playEnding(score: Score): void {
  if (score.request.style !== 'ambient') playLeadUp(score)
  playFinalChord(score)
  playFinalHit(score)
}

function playLeadUp(score: Score): void {
  const { energy, finalHit, beat } = score
  const isGentle = score.request.style === 'corporate'
  const build = score.sections.find(({ name }) => name === 'build')
  // A section's start counts in bars, so it is multiplied by the bar's seconds. Without a build
  // the riser takes the one bar before the hit.
  const from = build ? build.from * score.bar : finalHit - score.bar
  score.add('fx', from, ...playRiser({ gain: (isGentle ? 0.08 : 0.16) * energy, length: finalHit - from }))
  const hits = isGentle ? 4 : 8
  for (let hit = 0; hit < hits; hit++) {
    const gain = (0.12 + (0.28 * hit) / hits) * energy
    const pan = hit % 2 === 0 ? -0.1 : 0.1
    // The roll fills the last beat and stops one step short of the hit. With a beat of 0.5 s and 8
    // hits the steps are 0.0625 s, so the last snare falls 0.0625 s early.
    score.add('drums', finalHit - beat + (hit * beat) / hits, snare({ gain, decay: 0.07, pan }))
  }
}

function playFinalChord(score: Score): void {
  const { finalHit: at, ring } = score
  const { style, ending } = score.request
  const { tones, voicing } = score.finalChord
  const isCut = ending === 'button'
  // Length and release share the ring. A ring of 4 s holds for 2.8 s and releases for 1.1 s; a
  // button holds for 0.25 s and releases for 0.4 s. The lower bounds keep both above zero when the
  // ring is very short.
  const length = isCut ? Math.min(0.25, ring) : Math.max(0.2, ring - 1.2)
  const rest = ring - length - 0.02
  const release = Math.max(0.05, Math.min(isCut ? 0.4 : 1.1, rest))
  const held = { length, release, gain: style === 'ambient' ? 0.42 : 0.3, cutoff: 2400, attack: 0.01 }
  score.add('music', at, ...pad({ pitches: voicing, start: at, ...held }))
  score.add('bass', at, bass({ pitch: tones[0]! - 24, length, release, gain: 0.42, cutoff: 200 }))
  switch (style) {
    case 'corporate':
      for (const pitch of tones) score.add('music', at, ...electricPiano({ pitch, length, gain: 0.16 }))
      return
    case 'launch':
      for (const pitch of tones) {
        score.add('lead', at, pluck({ pitch: pitch + 12, gain: 0.16, decay: Math.min(0.6, ring / 3) }))
      }
      return
    case 'ambient':
      score.add('lead', at, bell({ pitch: tones[0]! + 12, gain: 0.14, decay: Math.min(1.8, ring / 3) }))
  }
}

function playFinalHit(score: Score): void {
  const { energy, finalHit: at, ring } = score
  const { style } = score.request
  if (style === 'ambient') return
  score.addKick(at, kick({ gain: 0.95 * energy, decay: 0.25 }))
  score.add('drums', at, crash({ gain: 0.22 * energy, decay: Math.min(1.2, ring / 3) }))
  if (style === 'corporate') return
  score.add('fx', at, ...playImpact({ gain: 0.5 * energy, length: Math.min(ring, 3) }))
}
