/*
 * Checks that each property that can be animated on an item has a row in the inspector. A case
 * takes its items one at a time: it puts the item on the timeline, selects it, opens the sections
 * and collects the names in the rows' `data-property`. The names found over all items of the case
 * are then held against `animatablePropertiesOf`. Properties that are set in another place are
 * excused by `ELSEWHERE`.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { animatableKeysForType, animatablePropertiesOf } from '@/animation/properties/animatable-properties'
import {
  createNullObjectItem,
  createShapeItem,
  createTextItem,
  makeLightItem,
} from '@/document/core/new-items'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { ItemType, TimelineItem } from '@/document/records'
import { mergeLayerStyles } from '@/executor/edits/finishing/layer-style-patch'
import { openInspector } from './inspector-fixture'

const CANVAS = { width: 1920, height: 1080 }
const PLACE = { trackId: 'V1', from: 0, durationInFrames: 100, canvasWidth: 1920, canvasHeight: 1080 }
const BOX = { x: 0, y: 0, width: 400, height: 200, rotation: 0, opacity: 1 }
const SOLID = { depth: 20, bevelStyle: 'angular' } as const
const STOPS = [
  { position: 0, color: '#ff0000' },
  { position: 100, color: '#00ff00' },
]

/**
 * The type doubles as the id, so two clips of one case can share an id. That works because the
 * timeline is filled anew for each item. `fields` comes last and overrides the rest.
 */
const clip = (type: ItemType, fields: object = {}) =>
  makeClip(type, 'V1', 0, 100, { type, transform: BOX, ...fields })
const light = (options: Parameters<typeof makeLightItem>[1]) =>
  makeLightItem(
    { id: 'light', trackId: 'V1', from: 0, durationInFrames: 100, label: 'Light' },
    { lightType: 'spot', castsShadows: true, ...options },
    CANVAS,
  )

/** What of a property stands elsewhere, or only once it is chosen. */
const ELSEWHERE: Partial<Record<ItemType, RegExp>> = {
  // The sound of a compound clip is set on its line in the timeline and inside the clip.
  composition: /^(volume|audioPan|audioGain)/,
  // The gradient shows the stop that is chosen.
  shape: /^gradientStop:1:/,
}

let close: () => void
beforeEach(async () => {
  close = await openInspector()
})
afterEach(() => close())

/** In space, and with every style. */
function equipped(item: TimelineItem): TimelineItem {
  // Turns on the styles that some property depends on. An entry that needs `['layerStyles', name]`
  // yields `[name, { enabled: true }]`; one without `needsFeature` falls back to an empty pair and
  // drops out. Several properties of one style collapse into a single key in `Object.fromEntries`.
  const styles = animatableKeysForType(item.type).flatMap(({ needsFeature: [field, name] = [] }) =>
    field === 'layerStyles' ? [[name, { enabled: true }]] : [],
  )
  const layerStyles = styles.length > 0 ? mergeLayerStyles(undefined, Object.fromEntries(styles)) : undefined
  return { ...item, threeD: true, ...(layerStyles && { layerStyles }) } as TimelineItem
}

async function openAllSections(): Promise<void> {
  const closed = () => [
    ...document.querySelectorAll<HTMLElement>('.quobrix-property-section-toggle[aria-expanded="false"]'),
  ]
  // The last one: the lower ones come a moment after the others.
  await expect.element(page.getByRole('button', { name: 'Agent', exact: true })).toBeVisible()
  // Sections marked as open whose content is not in the page yet. They are counted too, or the
  // rows would be read too early.
  const withoutRows = () => document.querySelectorAll('.quobrix-property-section[data-open]:not(:has(> div))')
  await expect
    .poll(() => {
      // Each round looks for closed sections again, so those that appear late are opened as well.
      // The poll ends once none is closed and none lacks its content.
      for (const toggle of closed()) toggle.click()
      return closed().length + withoutRows().length
    })
    .toBe(0)
}

// Some cases need several items because their settings exclude each other: a fill cannot be radial
// and linear at once, and each may bring rows of its own. Extra fields such as strokes and
// extrusion are set so that the rows depending on them can show.
test.each<[string, TimelineItem[]]>([
  ['a video', [clip('video'), clip('video', { timeRemapExtrapolation: 'hold' })]],
  ['a sound', [clip('audio')]],
  ['a picture', [clip('image')]],
  ['a compound clip', [clip('composition'), clip('composition', { timeRemapExtrapolation: 'hold' })]],
  [
    'a text',
    [
      {
        ...createTextItem(PLACE),
        backgroundColor: '#000000',
        extrusion: SOLID,
        stroke: { width: 4, color: '#000000' },
        textShadow: { offsetX: 2, offsetY: 2, blur: 4, color: '#000000' },
      },
    ],
  ],
  [
    'a shape',
    [
      {
        ...createShapeItem({ ...PLACE, shapeType: 'rectangle' }),
        strokeWidth: 4,
        strokeColor: '#ff0000',
        extrusion: SOLID,
        strokeDash: 4,
        strokeGap: 4,
        strokeDash2: 4,
        strokeGap2: 4,
        strokeDash3: 4,
        strokeGap3: 4,
      },
      { ...createShapeItem({ ...PLACE, shapeType: 'star' }), fillType: 'radial', gradientStops: STOPS },
      { ...createShapeItem({ ...PLACE, shapeType: 'star' }), fillType: 'linear', gradientStops: STOPS },
    ],
  ],
  ['a light', [light({ falloff: 'smooth' }), light({ autoOrient: 'point-of-interest' })]],
  ['a null object', [createNullObjectItem(PLACE)]],
])('whatever can be animated of %s can be set by hand', async (_, items) => {
  // Holds all properties that can be animated, shown or not; only the filter at the end leaves the
  // missing ones.
  const missing = new Set<string>()
  const shown = new Set<string>()
  for (const plain of items) {
    const item = equipped(plain)
    fillTimeline({ items: [item] })
    SelectionStore.getState().selectItems([item.id])
    await openAllSections()
    for (const row of document.querySelectorAll<HTMLElement>('[data-property]')) {
      // One row can stand for several properties, with their names parted by spaces.
      for (const property of row.dataset.property!.split(' ')) shown.add(property)
    }
    // Asked of the equipped item, so the properties that come with space and styles are demanded
    // too.
    for (const property of animatablePropertiesOf(item)) missing.add(property)
  }
  // Looked up by the first item's type, so all items of a case have to share one type.
  const elsewhere = ELSEWHERE[items[0]!.type]
  // Comparing a list with an empty one, instead of counting, makes a failure name the properties
  // without a row.
  expect([...missing].filter((property) => !shown.has(property) && !elsewhere?.test(property))).toEqual([])
})
