import { context2D } from '@/base/canvas-pool'
import { hubModel, modelSize } from '../models/catalogue'
import { downloadModel } from '../models/download-model'
import { halfFloatBackend } from '../models/inference-runtime'
import type { ModelLoadReport } from '../models/model-worker'
import { openVerifiedModels } from '../models/verified-cache'
import { configureLocalModelLoading } from '../models/verified-loading'
import { loadPictureChat, PLAIN_TEXT } from './picture-chat'

/** Answers a question about two pictures. */
export type BeforeAfterModel = (before: Blob, after: Blob, question: string) => Promise<string>

/** What a picture may take of the question. */
const SOFT_TOKENS = 140
const QUALITY = 0.85

/** Who no longer waits ends the worker. */
const NEVER = new AbortController().signal

/** Comes from the hub with its first use, and stays in the browser. */
export async function loadBeforeAfterModel(
  post: (report: ModelLoadReport) => void,
): Promise<BeforeAfterModel> {
  const entry = hubModel('before-after')
  const total = modelSize(entry)
  await downloadModel(await openVerifiedModels(), entry, NEVER, ({ loaded: received, source }) =>
    post({ type: 'model-download', received, total, fromCache: source === 'cache' }),
  )
  const { library, model, options } = await configureLocalModelLoading(entry)
  const device = halfFloatBackend()
  const ask = await loadPictureChat(
    library,
    model,
    { ...options, device, dtype: 'q4f16' },
    {
      softTokens: SOFT_TOKENS,
      read: (processor, picture, prompt) => processor(prompt, picture, null, PLAIN_TEXT),
    },
  )
  post({ type: 'model-ready', backend: device })
  return async (before, after, question) => ask(await joinSideBySide(before, after), question)
}

/** Both in one picture, at the top where one is lower. */
export async function joinSideBySide(before: Blob, after: Blob): Promise<Blob> {
  const pictures = await Promise.all([before, after].map((picture) => createImageBitmap(picture)))
  const [left, right] = pictures as [ImageBitmap, ImageBitmap]
  const canvas = new OffscreenCanvas(left.width + right.width, Math.max(left.height, right.height))
  const context = context2D(canvas)
  context.drawImage(left, 0, 0)
  context.drawImage(right, left.width, 0)
  for (const picture of pictures) picture.close()
  return canvas.convertToBlob({ type: 'image/jpeg', quality: QUALITY })
}
