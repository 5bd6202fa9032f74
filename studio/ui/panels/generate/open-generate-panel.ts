import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import type { MediaGenerationRequest } from '@/creation/records'
import { EditorLayoutStore } from '@/ui/shell/editor/layout-store'

/** What can be asked for a picture; the names stand under `editor.generate.actions`. */
const REQUESTS = {
  animate: { mode: 'video', input: 'startFrame' },
  edit: { mode: 'image', input: 'referenceImages' },
  removeBackground: { mode: 'image', modelId: 'image.remove-background', input: 'image' },
  upscale: { mode: 'image', modelId: 'image.upscale', input: 'image' },
} satisfies Record<string, Pick<MediaGenerationRequest, 'mode' | 'modelId'> & { input: string }>

export type PictureAction = keyof typeof REQUESTS

export const PICTURE_ACTIONS = Object.keys(REQUESTS) as PictureAction[]

/** Shows the generate panel with the picture of the asset in it. */
export function openPictureAction(action: PictureAction, mediaId: string): Promise<void> {
  const { input, ...request } = REQUESTS[action]
  return openGeneratePanel({ ...request, attachments: [{ input, mediaId }] })
}

/** Shows the generate panel with what the preview shows as the first frame of a video. */
export async function openFrameAnimation(): Promise<void> {
  const { captureFrameReference } = await import('@/creation/generation/frame-reference')
  const file = await captureFrameReference().catch(() => null)
  if (!file) return notices.error(translate('editor.generate.frameFailed'))
  const { mode, input } = REQUESTS.animate
  await openGeneratePanel({ mode, attachments: [] }, { input, file })
}

async function openGeneratePanel(
  request: MediaGenerationRequest,
  picture?: { input: string; file: File },
): Promise<void> {
  EditorLayoutStore.getState().setActiveTab('create')
  const { openGenerationRequest } = await import('@/creation/generation/generation-controller')
  const issues = await openGenerationRequest(request, picture)
  if (issues.length > 0) notices.warning(issues.join('\n'))
}
