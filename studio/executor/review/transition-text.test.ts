/*
 * Runs the collision check to its end in one go over two clips, "a" and "b", joined by a
 * transition, and looks at the findings. The layers are handed in ready-made and stay the same for
 * every frame, so whatever moves is moved by the transition alone.
 */
import { runAtOnce } from '@quobrix/agent-core/event-loop'
import { expect, it } from 'vitest'
import { makeCrossfade } from '@/document/core/timeline-fixture'
import type { Transition } from '@/document/records'
import type { InspectedLayer } from '../records'
import { makeLayer, makeView } from '../review-fixture'
import { findTransitionTextCollisions } from './transition-text'

function text(id: string, left: number, fields: Partial<InspectedLayer> = {}): InspectedLayer {
  return {
    id,
    type: 'text',
    name: id,
    from: 0,
    durationInFrames: 120,
    opacity: 1,
    scope: '',
    bounds: { left, top: 80, width: 80, height: 20 },
    text: { words: 2 },
    ...fields,
  } as InspectedLayer
}

function collisions(layers: InspectedLayer[], transition: Partial<Transition>) {
  const clips = [makeLayer('a', 'composition'), makeLayer('b', 'composition', { from: 60 })]
  const view = makeView(clips, { transitions: [{ ...makeCrossfade('a', 'b', 20), ...transition }] })
  return runAtOnce(findTransitionTextCollisions(view, () => layers))
}

/**
 * Carries what clip "a" holds to the right, from 20 towards the title at 200, which stays put
 * because it belongs to neither clip.
 */
const push = { presentation: 'slide', direction: 'from-left' }
const leaving = text('leaving', 20, { scope: 'a' })

it('finds words that a push carries over a title beside it', () => {
  const [finding] = collisions([leaving, text('title', 200)], push)
  expect(finding).toMatchObject({ code: 'transition_collision', itemId: 'leaving' })
  expect(finding!.message).toMatch(
    /^through the transition at 1\.\d\d s, "leaving" crosses "title" for \d+ frames/,
  )
})

// Rows fail on different conditions: one shared side, no common height (10 to 30 against 80 to
// 100), too little opacity, or a wipe, which yields no shifts. In the crossfade both texts share a
// place, but their alphas add up to 1, so they never reach 0.55 together.
it.each<[string, InspectedLayer[], Partial<Transition>]>([
  ['words of one clip', [leaving, text('other', 30, { scope: 'a' })], push],
  [
    'words out of the way',
    [leaving, text('title', 200, { bounds: { left: 200, top: 10, width: 80, height: 20 } })],
    push,
  ],
  ['words too faint to read', [{ ...leaving, opacity: 0.3 }, text('title', 200)], push],
  ['a crossfade', [leaving, text('entering', 20, { scope: 'b' })], { presentation: 'dissolve' }],
  ['a wipe', [leaving, text('title', 20)], { presentation: 'wipe' }],
])('leaves %s alone', (_, layers, transition) => {
  expect(collisions(layers, transition)).toEqual([])
})
