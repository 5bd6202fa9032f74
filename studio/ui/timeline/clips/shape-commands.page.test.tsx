/*
 * Drives the context menu of clips in a rendered timeline panel, in a real browser, and checks the
 * stores and notices behind it. The workspace is opened once, while the timeline, the list of
 * notices and the React root are made anew for each test. The fixture holds a text, a shape with a
 * plain stroke and one with a dashed stroke. The commands finish asynchronously, so most
 * expectations poll instead of reading once.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { installNoticePresenter, type Notice } from '@/base/notices'
import { type TextIn, translate } from '@/base/translate'
import { stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import '@/ui/kit/theme.css'
import { TimelinePanel } from '../timeline-panel'

let root: Root
/**
 * Collects the notices in the order in which they are presented, from an empty list for each test.
 */
let told: Notice[]

const transform = { x: 0, y: 0, width: 300, height: 100, rotation: 0, opacity: 1 }
/**
 * Reads the store anew at each call, so that a poll sees the latest state of the clip.
 */
const item = (id: string) => ItemsStore.getState().itemById.get(id)!

async function choose(clipId: string, row: TextIn<'timeline.contextMenu'>): Promise<void> {
  // A selection left by an earlier choice must not affect the menu of this clip.
  SelectionStore.getState().clearSelection()
  const clip = document.querySelector<HTMLElement>(`[data-item-id="${clipId}"]`)!
  const { left, top } = clip.getBoundingClientRect()
  // The event goes straight to the clip element; the point, 20 px in from its corner, only gives
  // the menu a place.
  const place = { clientX: left + 20, clientY: top + 20 }
  clip.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true, ...place }))
  await userEvent.click(page.getByRole('menuitem', { name: translate(`timeline.contextMenu.${row}`) }))
}

beforeAll(() => openTestWorkspace())
beforeEach(async () => {
  told = []
  installNoticePresenter((notice) => told.push(notice))
  await page.viewport(1000, 700)
  // The fill is off, as hasStrokeAlone demands. The dashed clip differs from the ring only in id,
  // track and strokeDash.
  const ring = { shapeType: 'ellipse', fillEnabled: false, strokeColor: '#ff0000', strokeWidth: 9 }
  fillTimeline({
    items: [
      makeClip('title', 'V3', 0, 120, {
        type: 'text',
        text: 'Hi',
        fontFamily: 'Inter',
        mediaId: undefined,
        transform,
        textSpans: [{ text: 'H', color: '#ff0000' }, { text: 'i' }],
      }),
      makeClip('ring', 'V2', 0, 120, { type: 'shape', ...ring, transform } as never),
      makeClip('dashed', 'V1', 0, 120, { type: 'shape', ...ring, strokeDash: 8, transform } as never),
    ],
  })
  const host = document.body.appendChild(document.createElement('div'))
  Object.assign(host.style, { position: 'fixed', inset: '0' })
  root = createRoot(host)
  root.render(<TimelinePanel />)
  // Rendering does not finish synchronously, so the visible toolbar tells that the panel is ready.
  await expect.element(page.getByRole('toolbar')).toBeVisible()
})
afterEach(() => {
  root.unmount()
  document.body.replaceChildren()
})

test('a text becomes shapes from its menu', async () => {
  await choose('title', 'convertToShapes')
  await expect.poll(() => item('title').type).toBe('controller')
  await expect
    .poll(() => told.map(({ title }) => title))
    .toEqual(['Turning the layer into shapes…', expect.stringMatching(/^The layer is now \d+ shapes?$/)])
  // A single undo has to bring the text back, so the whole conversion must be one step in the
  // history.
  stepEditorHistory('undo')
  expect(item('title').type).toBe('text')
})

test('a stroke becomes an outline, or its menu tells why not', async () => {
  await choose('ring', 'outlineStroke')
  // The item keeps its id: the colour of the stroke moves to the fill, and the stroke goes off.
  await expect.poll(() => item('ring')).toMatchObject({ fillColor: '#ff0000', strokeEnabled: false })
  await choose('dashed', 'outlineStroke')
  await expect.poll(() => told.at(-1)?.title).toContain('This stroke is dashed.')
})
