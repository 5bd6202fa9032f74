import { expect, it } from 'vitest'
import { makeComposition, makeSolid } from './frame-fixture'
import { buildCompositionRenderData } from './nested-compositions'

it('lets the layers of an open compound clip see one another, not those of the main timeline', () => {
  const mainTimeline = makeComposition([makeSolid('outside', '')])
  const open = { ...makeComposition([makeSolid('inside', '')]), compositionId: 'open', mainTimeline }
  const { expressionItems } = buildCompositionRenderData(open, 'preview')
  expect(expressionItems.map((item) => item.id)).toEqual(['inside'])
})
