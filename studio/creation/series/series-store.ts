import { createLogger } from '@/base/logger'
import { createStore, type Store } from '@/base/store'
import { newReason } from '@/base/text-error'
import { type SeriesFiles, seriesFiles } from './series-files'
import {
  addSeriesRule,
  episodeOf,
  SeriesError,
  type SeriesRecord,
  seriesOfProject,
  seriesRecordSchema,
} from './series-record'

interface SeriesState {
  series: readonly SeriesRecord[]
  loaded: boolean
  /** Once; a failed read is tried again. */
  load(): Promise<void>
  /** After others have written series. */
  reload(): Promise<void>
  /** Puts a new series into the workspace. */
  add(record: SeriesRecord): Promise<void>
  /** The series and its style; its episodes stay as ordinary projects. */
  delete(seriesId: string): Promise<void>
  update(seriesId: string, change: (record: SeriesRecord) => SeriesRecord): Promise<SeriesRecord>
}

const log = createLogger('Series')

export const SeriesStore = createSeriesStore(seriesFiles)

/** All changes wait in one line. Views show a change at once, and the old record again when it can't be written. */
export function createSeriesStore(files: SeriesFiles): Store<SeriesState> {
  let loading: Promise<void> | null = null
  let lastChange: Promise<unknown> = Promise.resolve()

  const store = createStore<SeriesState>((set, get) => {
    const load = () => {
      loading ??= files.list().then(
        (series) => set({ series, loaded: true }),
        (error: unknown) => {
          loading = null
          throw error
        },
      )
      return loading
    }
    const inTurn = async <Result>(change: () => Promise<Result>): Promise<Result> => {
      await load()
      const result = lastChange.then(change)
      lastChange = result.catch(() => {})
      return result
    }
    const replace = (record: SeriesRecord) =>
      set({ series: get().series.map((other) => (other.id === record.id ? record : other)) })

    return {
      series: [],
      loaded: false,
      load,
      reload() {
        loading = null
        return load()
      },
      add: (record) =>
        inTurn(async () => {
          checkRecord(record)
          await files.write(record)
          set({ series: [...get().series, record] })
        }),
      delete: (seriesId) =>
        inTurn(async () => {
          await files.remove(seriesId)
          set({ series: get().series.filter(({ id }) => id !== seriesId) })
        }),
      update: (seriesId, change) =>
        inTurn(async () => {
          const before = get().series.find(({ id }) => id === seriesId)
          if (!before) throw new SeriesError(newReason('errors.seriesGone'))
          const next = change(before)
          if (next === before) return before
          checkRecord(next)
          replace(next)
          try {
            await files.write(next)
          } catch (error) {
            log.error('Saving a series failed', before.name, error)
            replace(before)
            throw error
          }
          return next
        }),
    }
  })
  return store
}

export function updateSeriesRecord(
  seriesId: string,
  change: (record: SeriesRecord) => SeriesRecord,
  store = SeriesStore,
): Promise<SeriesRecord> {
  return store.getState().update(seriesId, change)
}

/** For the series that the project is an episode of. */
export async function saveSeriesRule(projectId: string, rule: string): Promise<void> {
  await SeriesStore.getState().load()
  const series = seriesOfProject(projectId, SeriesStore.getState().series)
  const episode = series && episodeOf(series, projectId)
  if (!episode) throw new SeriesError(newReason('errors.seriesNoEpisode'))
  await updateSeriesRecord(series.id, (record) => addSeriesRule(record, rule, Date.now(), episode.number))
}

function checkRecord(record: SeriesRecord): void {
  const { error } = seriesRecordSchema.safeParse(record)
  if (!error) return
  log.error('A series change was refused', record.name, error.issues[0])
  throw new SeriesError(newReason('errors.seriesNotSaved'))
}
