import { bench } from 'vitest'
import { soundLines } from '@/audio/mixdown/sound-lines'
import { planSound } from '@/audio/mixdown/sound-plan'
import { rebuildTracksFromItems } from '@/document/core/tracks'
import { makeDocumentary } from '../editor/documentary'

/** It runs after each edit while the film plays. Aim: under 16 ms. */
const { tracks, items } = makeDocumentary(0).project.timeline!
const composition = {
  fps: 30,
  width: 1920,
  height: 1080,
  durationInFrames: 216_000,
  transitions: [],
  keyframes: [],
  compositionById: new Map(),
}

bench('plan the sound of two hours', () => {
  // Each edit makes another list.
  const { segments } = planSound({ ...composition, tracks: rebuildTracksFromItems([...items], tracks) })
  soundLines(segments, composition.fps)
})
