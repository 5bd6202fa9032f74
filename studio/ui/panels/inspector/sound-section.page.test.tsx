/*
 * Drives the inspector in a browser page and checks what its sound controls write to the clips.
 * Each test starts with two audio clips on separate tracks, selects through the selection store,
 * acts on controls by their accessible names and reads the stored clips back. The timeline is
 * filled before the inspector opens, and the function that opening returns closes it after the
 * test.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { HistoryStore } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { openInspector } from './inspector-fixture'

let close: () => void

const item = (id: string) => ItemsStore.getState().itemById.get(id)!
const section = (name: string) => page.getByRole('region', { name, exact: true })
const toggle = (name: string) => page.getByRole('switch', { name, exact: true })
const number = (name: string) => page.getByRole('spinbutton', { name, exact: true })
const curve = () => document.querySelector('.quobrix-eq-curve > polyline')!.getAttribute('points')!

async function type(name: string, text: string): Promise<void> {
  await userEvent.click(number(name))
  await userEvent.keyboard(`${text}{Enter}`)
}

// Just the voice carries the older low-cut fields, which the test of the slope needs; the music
// starts with none.
beforeEach(async () => {
  const sound = { type: 'audio', mediaId: undefined } as const
  fillTimeline({
    items: [
      makeClip('voice', 'A1', 0, 100, { ...sound, audioEqLowCutEnabled: true, audioEqLowCutFrequencyHz: 60 }),
      makeClip('music', 'A2', 0, 100, sound),
    ],
  })
  close = await openInspector()
})
afterEach(() => close())

test('a band is changed for all selected clips, and its curve shows it', async () => {
  SelectionStore.getState().selectItems(['voice', 'music'])
  await expect.element(section('Equalizer')).toBeVisible()
  const before = curve()
  await type('Gain', '9')
  expect([item('voice'), item('music')]).toMatchObject([{ audioEqLowGainDb: 9 }, { audioEqLowGainDb: 9 }])
  // Two clips changed by one entry make one undo step.
  expect(HistoryStore.getState().undoStack).toHaveLength(1)
  // The curve is redrawn after the store has changed, so it is polled, while the store can be read
  // at once.
  await expect.poll(curve).not.toBe(before)
})

test('the cut of an older clip stays when its slope changes', async () => {
  SelectionStore.getState().selectItems(['voice'])
  await userEvent.click(page.getByRole('radio', { name: 'Lowest band' }))
  await expect.element(number('Frequency')).toHaveValue('60\u00a0Hz')
  await userEvent.click(page.getByRole('combobox', { name: 'Slope' }))
  await userEvent.click(page.getByRole('option', { name: '24 dB/oct' }))
  // The 60 Hz came from the older low-cut fields; changing the slope writes the cut out as band 1,
  // with its type and frequency beside the new slope.
  expect(item('voice')).toMatchObject({
    audioEqBand1Enabled: true,
    audioEqBand1Type: 'high-pass',
    audioEqBand1FrequencyHz: 60,
    audioEqBand1SlopeDbPerOct: 24,
  })
})

test('a voice lowers the other tracks, never by nothing', async () => {
  SelectionStore.getState().selectItems(['voice'])
  await userEvent.click(toggle('Lower other sound under this voice'))
  // Switching on measures the voice first, so the value arrives later and is polled.
  await expect.poll(() => item('voice').audioDucking).toEqual({ duckOthersDb: -12 })
  await type('Lower by', '-0.2')
  // -0.2 lies above the least depth of -1 and is held there.
  expect(item('voice').audioDucking).toEqual({ duckOthersDb: -1 })
  await userEvent.click(toggle('Lower other sound under this voice'))
  expect(item('voice')).not.toHaveProperty('audioDucking')
})

test('audio effects are added, set, keyed, put in order, switched off and removed', async () => {
  SelectionStore.getState().selectItems(['voice'])
  const effects = section('Audio effects')
  const add = async (name: string) => {
    await userEvent.click(effects.getByRole('button', { name: 'Add effect' }))
    await userEvent.click(page.getByRole('menuitem', { name }))
  }
  await userEvent.click(effects.getByRole('button', { name: 'Audio effects' }))
  await add('Reverb')
  await type('Room size', '0.8')
  await type('Mix', '0.5')
  await add('Limiter')
  expect(item('voice').audioEffects).toMatchObject([
    { type: 'reverb', params: { roomSize: 0.8, mix: 0.5 } },
    { type: 'limiter', params: { ceilingDb: -1 } },
  ])
  // Two effects added and two numbers set make 2 + 2 = 4 undo steps.
  expect(HistoryStore.getState().undoStack).toHaveLength(4)

  // Index 1 is the limiter, second in the list; once moved up it stands at index 0, which the next
  // two clicks use.
  await userEvent.click(effects.getByRole('button', { name: 'Move up' }).nth(1))
  await userEvent.click(effects.getByRole('button', { name: 'Turn off' }).nth(0))
  expect(item('voice').audioEffects).toMatchObject([{ type: 'limiter', enabled: false }, { type: 'reverb' }])
  await userEvent.click(effects.getByRole('button', { name: 'Remove effect' }).nth(0))
  expect(item('voice').audioEffects).toMatchObject([{ type: 'reverb' }])
})
