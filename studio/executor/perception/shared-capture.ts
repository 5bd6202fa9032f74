/*
 * Turns captured frames into one picture that a tool result can carry, and words the consent for
 * sharing it. sharingConsent only builds text. shareCapture takes one cell as it is or lays
 * several out as a sheet, encodes the canvas, and asks the guard again before it returns anything.
 * The facts about the capture, such as those from stillCaptureData, pass through it as a plain
 * record that it extends.
 */
import type { EditGuard } from '@/base/abort-guard'
import { context2D } from '@/base/canvas-pool'
import { fact } from '../core/facts'
import type { Approval, ToolResult } from '../records'
import { defaultSheetLayout, type SheetCell } from './contact-sheet'
import { encodeEvidencePicture } from './evidence-picture'
import type { VisualReadSnapshot } from './visual-snapshot'

/** One picture of a capture, with what is known of it. */
export interface CaptureCell extends SheetCell {
  /**
   * Copied into the sample of this cell in the result, after its index, so a key named index in
   * here would replace the number.
   */
  metadata: Record<string, unknown>
}

/**
 * These words go into the consent summary as they stand: a count of 3 with 'solo layer' reads
 * "Share 3 solo layer frames with the selected agent".
 */
export type SharedKind = 'timeline' | 'solo layer' | 'source' | 'shot'

const SHEET_NOTE =
  'Overview cells are resized and labeled in request order; capture a single frame for small text/detail.'

const RENDERER_WARNING =
  'Scaled stills use the export renderer, not live draft overlays. GPU/codec fallbacks and all-frame export fidelity are not certified by a single image.'

/** What the person agrees to before any picture leaves the studio; one line tells of each frame. */
export function sharingConsent(kind: SharedKind, lines: Approval['details'], count = lines.length): Approval {
  return {
    summary: `Share ${count} ${kind} frame${count > 1 ? 's' : ''} with the selected agent`,
    details: [
      fact(
        'personal',
        'The requested image pixels—not just labels or transcript text—will be sent through your selected reasoning provider. They may include faces, text and other private project content.',
      ),
      ...lines,
      'Only bounded stills are shared (JPEG; PNG for layers rendered alone). No desktop screenshot, raw media file, native path, audio, new file export or caption-service credit charge.',
      'No timeline, selection or playhead changes. Model-provider usage may still apply. Prior images remain historical evidence; capture again after an edit.',
    ],
  }
}

/** One picture alone, several as a sheet. */
export async function shareCapture(
  cells: readonly CaptureCell[],
  data: Record<string, unknown>,
  { signal, assertCurrent }: EditGuard,
  layOut: (cells: readonly SheetCell[]) => OffscreenCanvas = defaultSheetLayout,
): Promise<ToolResult> {
  const [first] = cells
  if (!first) throw new Error('Nothing was captured.')
  const count = cells.length
  const isSheet = count > 1
  const canvas = isSheet ? layOut(cells) : first.canvas
  const alt = isSheet ? `Contact sheet · ${count} explicitly requested frames` : first.label
  const image = await encodeEvidencePicture(canvas, alt, signal)
  // Encoding takes time, so the guard is asked after it: if it throws, the picture is dropped and
  // no result goes out.
  assertCurrent()
  // The caller's data is spread first, so the keys set below win over equal ones in it. Samples
  // count from 1, in the order of the cells.
  return {
    summary: isSheet
      ? `Shared a labeled contact sheet of ${count} frames.`
      : 'Shared the requested frame image.',
    images: [image],
    data: {
      ...data,
      imageId: image.id,
      samples: cells.map(({ metadata }, index) => ({ index: index + 1, ...metadata })),
      imageSize: { width: image.width, height: image.height },
      historicalEvidence: true,
      timelineChanged: false,
      ...(isSheet && { note: SHEET_NOTE }),
    },
  }
}

export function stillCaptureData(
  kind: 'timeline' | 'filmstrip',
  { fps, width, height }: VisualReadSnapshot,
  fontWarnings: readonly string[],
): Record<string, unknown> {
  // The canvas here is the size of the snapshot; shareCapture adds the size of the encoded image
  // separately as imageSize.
  return {
    kind,
    fps,
    canvas: { width, height },
    renderer: 'canonical-export',
    warnings: [...fontWarnings, RENDERER_WARNING],
  }
}

/** A canvas that is drawn on again would change under the sheet. */
export function copyCanvas(canvas: OffscreenCanvas): OffscreenCanvas {
  const copy = new OffscreenCanvas(canvas.width, canvas.height)
  const context = context2D(copy)
  context.drawImage(canvas, 0, 0)
  return copy
}
