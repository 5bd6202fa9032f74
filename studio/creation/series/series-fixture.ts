import { type SeriesRecord, seriesRecordSchema } from './series-record'

/** A series with one episode, the project `a`. For tests alone. */
export function makeSeries(fields: Partial<SeriesRecord> = {}): SeriesRecord {
  return seriesRecordSchema.parse({
    version: 1,
    id: '0b9f4b52-6d6c-4a50-9c3c-5a1f0f3b7a10',
    name: 'Hum',
    createdAt: 1,
    updatedAt: 1,
    canvas: { width: 1920, height: 1080, fps: 30 },
    style: { folder: 'style-1', projectId: 'a', at: 1 },
    look: { colors: [], fonts: [] },
    sound: {},
    flow: { seconds: 61.6, lanes: [] },
    rules: [],
    episodes: [{ projectId: 'a', number: 1, title: 'Bridges', createdAt: 1 }],
    ...fields,
  })
}
