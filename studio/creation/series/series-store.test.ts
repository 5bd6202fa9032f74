import { beforeEach, expect, test, vi } from 'vitest'
import type { SeriesFiles } from './series-files'
import { makeSeries } from './series-fixture'
import { addEpisode, addSeriesRule } from './series-record'
import { createSeriesStore, updateSeriesRecord } from './series-store'

const series = makeSeries()
const write = vi.fn<SeriesFiles['write']>(async () => {})
const files: SeriesFiles = { list: async () => [series], write, remove: async () => {} }

beforeEach(() => {
  write.mockReset()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

test('each change goes on from what the one before it left', async () => {
  const store = createSeriesStore(files)
  await Promise.all([
    updateSeriesRecord(series.id, (record) => addSeriesRule(record, 'Be brief', 2), store),
    updateSeriesRecord(series.id, (record) => addEpisode(record, { projectId: 'b', title: 'B' }, 3), store),
  ])
  expect(store.getState().series[0]).toMatchObject({ rules: [{ text: 'Be brief' }], episodes: [{}, {}] })
  expect(write).toHaveBeenCalledTimes(2)
})

test('what changes nothing is not written, and what breaks the record is refused', async () => {
  const store = createSeriesStore(files)
  expect(await updateSeriesRecord(series.id, (record) => record, store)).toBe(series)
  const breakName = updateSeriesRecord(series.id, (record) => ({ ...record, name: ' ' }), store)
  await expect(breakName).rejects.toThrow('The series could not be saved as written.')
  expect(write).not.toHaveBeenCalled()
  expect(store.getState().series).toEqual([series])
  await expect(updateSeriesRecord('gone', (record) => record, store)).rejects.toThrow('no longer')
})

test('a change that cannot be written is taken back, and the next one goes on', async () => {
  const store = createSeriesStore(files)
  const seen: string[] = []
  store.subscribe((state) => seen.push(state.series[0]!.name))
  write.mockRejectedValueOnce(new Error('The disk is full.'))
  const rename = (name: string) => updateSeriesRecord(series.id, (record) => ({ ...record, name }), store)
  await expect(rename('New')).rejects.toThrow('The disk is full.')
  await rename('Newer')
  expect(seen).toEqual(['Hum', 'New', 'Hum', 'Newer'])
})
