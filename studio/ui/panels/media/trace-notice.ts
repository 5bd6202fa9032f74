import { notices } from '@/base/notices'
import { errorText } from '@/base/text-error'
import { translate } from '@/base/translate'

/** Traces an image clip, or a picture of the library, behind a notice that follows the work. */
export async function traceWithNotice(request: { itemId: string } | { mediaId: string }): Promise<void> {
  const outcome = 'itemId' in request ? 'doneClip' : 'doneMedia'
  const place = `${translate('editor.addLayer.title')} > ${translate('editor.addLayer.existingComposition')}`
  const trace = async () => {
    const [{ traceIntoLayers }, { readStillPicture }] = await Promise.all([
      import('@/render/shapes/trace-picture'),
      import('@/local-ai/vision/still-pictures'),
    ])
    const result = await traceIntoLayers({ ...request, read: readStillPicture })
    for (const note of result.notes) notices.info(errorText(note))
    return result
  }
  const work = notices.promise(trace(), {
    loading: translate('timeline.traceLayers.working'),
    success: ({ layers: { shapes, texts, pictures } }) =>
      translate(`timeline.traceLayers.${outcome}`, { count: shapes + texts + pictures, place }),
    error: (error) => errorText(error as Error, translate('timeline.traceLayers.failed')),
  })
  // The notice has told of a failure.
  await work.catch(() => {})
}
