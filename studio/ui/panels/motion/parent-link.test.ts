/*
 * Checks which parent links are refused and with what text, over a small set of clips. Hand hangs
 * from arm and finger from hand, free has only a property link, and music is a sound.
 */
import { expect, test } from 'vitest'
import { translate } from '@/base/translate'
import { makeClip } from '@/document/core/timeline-fixture'
import type { ItemKeyframes, PropertyLink, TimelineItem } from '@/document/records'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import { parentLinkRefusalText, validateParentLink } from './parent-link'

const under = (parentItemId: string) => ({ transformParent: { parentItemId } }) as Partial<TimelineItem>
const items = [
  makeClip('arm', 'V1', 0, 30),
  makeClip('hand', 'V1', 0, 30, under('arm')),
  makeClip('finger', 'V1', 0, 30, { ...under('hand'), label: '' }),
  makeClip('free', 'V1', 0, 30),
  makeClip('music', 'A1', 0, 30),
]
/**
 * Lets arm's rotation drive that of free, which makes free under arm a double transform.
 */
const link: PropertyLink = {
  type: 'link',
  targetProperty: 'rotation',
  sourceItemId: 'arm',
  sourceProperty: 'rotation',
  enabled: true,
  timeOffsetFrames: 0,
}
const itemById = new Map(items.map((item) => [item.id, item]))
const keyframes = new Map<string, ItemKeyframes>([
  ['free', { itemId: 'free', properties: [], propertyLinks: [link] }],
])

// Each row is child, parent and expected text, with null for a link that may be made. The id
// 'gone' belongs to no clip. Arm under finger closes a circle, as finger hangs from hand and hand
// from arm.
test.each([
  ['free', 'hand', null],
  ['free', 'gone', null],
  ['hand', 'hand', 'A layer cannot parent itself.'],
  ['music', 'arm', 'music cannot be parented.'],
  ['arm', 'music', 'music cannot be used as a transform parent.'],
  ['hand', 'arm', 'arm is already this layer’s parent.'],
  ['arm', 'finger', 'This parent link would create a circular dependency.'],
  ['free', 'arm', 'arm already drives this layer’s transform. Parenting it would apply the transform twice.'],
])('%s under %s: %s', async (childId, parentId, text) => {
  // The texts must be loaded before the translated refusal is compared.
  await startTranslation()
  await loadEditorTexts()
  const refusal = validateParentLink(childId, parentId, itemById, keyframes)
  // A null refusal passes through untranslated and so matches the null rows.
  expect(refusal && parentLinkRefusalText(translate, refusal)).toBe(text)
})

test('a layer without a name is called by its kind', () => {
  expect(validateParentLink('finger', 'finger', itemById, keyframes)?.itemName).toBe('video')
})
