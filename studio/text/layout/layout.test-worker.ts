/*
 * Registers fonts inside a worker, lays the given items out and posts the text, width and font
 * families of each line back. The layout runs twice around the wait for font faces, and the order
 * matters.
 */
import { workerScope } from '@/base/worker-scope'
import type { TextItem } from '@/document/records'
import { faceVariantsLoaded } from '../fonts/face-variants'
import { registerRenderFonts } from '../fonts/loading'
import { registerFontsFromUrls } from '../fonts/project-faces'
import { layoutText, sharedTextMeasurer } from './text-layout'

/** Lays a text out as an export does: without a document. */
workerScope.addEventListener('message', async ({ data }) => {
  const { items, fonts, width } = data as {
    items: TextItem[]
    fonts: Parameters<typeof registerFontsFromUrls>[0]
    width: number
  }
  await registerFontsFromUrls(fonts)
  await registerRenderFonts(['Inter'], { fallbackFamilies: [], usedCodePoints: new Set([65]) })
  const layOut = () => items.map((item) => layoutText(item, width, 400, sharedTextMeasurer()!))
  // The first time asks for faces with features.
  layOut()
  // Only the pass after this wait is posted, since the faces requested by the first may not have
  // been there yet.
  await faceVariantsLoaded()
  const layouts = layOut()
  workerScope.postMessage(
    layouts.map(({ lines }) =>
      lines.map(({ text, width, runs }) => [text, width, runs.map(({ font }) => font.family)]),
    ),
  )
})
