import { createLogger } from '@/base/logger'
import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { type LeftOut, leftOutNotes, listLayerNames } from '../intake/left-out'
import type { ImportedMedia } from '../records'

const log = createLogger('MediaImport')

/** Tells the person what of a file looks different here, and returns the same for the agent. */
export function tellLeftOut(name: string, leftOut: readonly LeftOut[]): Pick<ImportedMedia, 'notes'> {
  if (leftOut.length === 0) return {}
  const notes = leftOutNotes(leftOut)
  log.info('A file was imported with parts left out', notes)
  const lines = leftOut.map(({ part, layers }) =>
    translate(`media.import.leftOut.${part}`, { layers: listLayerNames(layers) }),
  )
  notices.info(translate('media.import.leftOut.title', { name }), { description: lines.join('\n') })
  return { notes }
}
