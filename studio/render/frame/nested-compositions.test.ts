/*
 * Checks two rules of the data that timelines are drawn from: which layers expressions can reach,
 * and whose 3D settings hold inside a compound clip. No frame is drawn; the tests read the built
 * data directly.
 */
import { expect, it } from 'vitest'
import { makeComposition, makeCompoundClip, makeNested, makeSolid } from './frame-fixture'
import { buildCompositionRenderData, NestedCompositions } from './nested-compositions'

it('lets the layers of an open compound clip see one another, not those of the main timeline', () => {
  const mainTimeline = makeComposition([makeSolid('outside', '')])
  const open = { ...makeComposition([makeSolid('inside', '')]), compositionId: 'open', mainTimeline }
  const { expressionItems } = buildCompositionRenderData(open, 'preview')
  expect(expressionItems.map((item) => item.id)).toEqual(['inside'])
})

it('gives a compound clip the 3D settings of the project, whichever sequence is open', () => {
  const project = { exposure: 1 }
  const clips = [makeCompoundClip('clip', 'inner')]
  const compositionById = new Map([['inner', makeNested('inner', [makeSolid('in', '')])]])
  const main = makeComposition(clips, { compositionById, scene3d: project })
  // The open sequence has an exposure of -2 of its own, which must lose to `projectScene3d`.
  // `main` is given only `scene3d`, so there that one counts as the project's.
  const sequence = { ...main, scene3d: { exposure: -2 }, projectScene3d: project }
  for (const open of [main, sequence]) {
    const nested = new NestedCompositions(open, 'preview')
    nested.refresh()
    expect(nested.data.get('inner')?.scene3d).toEqual(project)
  }
})
