/*
 * Plans a batch of 3D operations as one edit. The shared batch planner does the work, and this
 * code supplies the arguments and the callbacks around it. Before the plan is shown, text and
 * shapes that are to be extruded are checked, and what would keep them flat is kept for both the
 * notices and the told result. These checks only inform: one that fails or takes too long counts
 * as having found nothing.
 */
import type { Scene3DBatch, Scene3DOperation } from '@quobrix/agent-core/operations/scene-3d'
import type { CapabilityCall } from '@quobrix/agent-core/records'
import { KeyframesStore } from '@/document/core/keyframes-store'
import type { Canvas, TimelineItem } from '@/document/records'
import { shapeOutlinePaths } from '@/render/shapes/operated-outline'
import { refreshScene3D } from '@/scene3d/commands/layer-keys'
import type { SolidNotice } from '@/scene3d/records'
import type { HandlerContext, ToolPlan } from '../../records'
import { clipName } from '../edit-targets'
import { workingCanvas } from '../families'
import { planOperationBatch } from '../operation-batch'
import { sceneLayers } from './scene-3d-refusals'

type Notices = Record<string, SolidNotice[]>

/** A slow outline tells nothing: the layer is drawn all the same. */
const SOLID_CHECK_MS = 4000

/** Changes that the preview does not see by itself, as no layer of its own changes. */
const UNSEEN: ReadonlySet<Scene3DOperation['type']> = new Set(['set_scene'])

export async function edit3D(call: CapabilityCall, context: HandlerContext): Promise<ToolPlan> {
  const { summary, operations, override } = call.args as Scene3DBatch
  // Filled by prepare and read by the two callbacks below when they are called, so prepare has to
  // be done before them.
  let notices: Notices = {}
  return planOperationBatch(call, context, {
    summary,
    operations,
    override,
    async prepare() {
      notices = await solidNotices(operations, workingCanvas(call.scope.compositionId))
    },
    notices: () =>
      Object.entries(notices).map(
        ([itemId, list]) => `${clipName(itemId)}: ${list.map(tellNotice).join('; ')}.`,
      ),
    closing:
      'Changes cameras, 3D nulls, lights, materials, shadow settings, models, primitives and solid text and shapes only, as one Undo step. No uploads or paid work.',
    tell: ({ scene }) => ({
      ...scene,
      ...(Object.keys(notices).length > 0 && { solidNotices: notices }),
    }),
    finish(result) {
      // A batch that changed nothing needs no refresh, and neither does one whose operations the
      // preview notices by itself.
      if (result.changed && operations.some(({ type }) => UNSEEN.has(type))) refreshScene3D()
      return result
    },
  })
}

/** What would keep text and shapes flat, told before anyone approves their new geometry. */
async function solidNotices(operations: readonly Scene3DOperation[], canvas: Canvas): Promise<Notices> {
  const found: Notices = {}
  for (const operation of operations) {
    if (operation.type !== 'set_geometry' || !operation.extrusion) continue
    // Loaded only once an extrusion has to be checked, so other batches do not wait for it.
    const { checkExtrudedSolid } = await import('@/scene3d/extrusion/solid-checks')
    for (const item of sceneLayers(operation.itemIds)) {
      // Later values win: a stored depth of 20 with a new depth of 50 is checked at 50. If neither
      // gives a depth, it is 0.
      const extrusion = { depth: 0, ...item.extrusion, ...operation.extrusion }
      const keyframes = KeyframesStore.getState().getKeyframesForItem(item.id)
      // A copy as the layer would be after the edit; the stored item stays as it is.
      const solid = { ...item, threeD: true, extrusion } as TimelineItem
      const checked = checkExtrudedSolid(solid, keyframes, canvas, shapeOutlinePaths)
      const notices = await withinTime(checked)
      // A layer without notices gets no key, so an empty record means that there is nothing to
      // tell.
      if (notices.length > 0) found[item.id] = notices
    }
  }
  return found
}

async function withinTime(checked: Promise<SolidNotice[]>): Promise<SolidNotice[]> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const late = new Promise<SolidNotice[]>((resolve) => {
    timer = setTimeout(() => resolve([]), SOLID_CHECK_MS)
  })
  try {
    // The catch sits on the check itself, so a failure after the time is up is handled too.
    return await Promise.race([checked.catch(() => []), late])
  } finally {
    // Without this the timer would go on running after a quick check has won.
    clearTimeout(timer)
  }
}

const NOTICE_TEXTS: Readonly<Record<string, string>> = {
  too_many_points: 'too detailed to extrude: it stays flat',
  too_many_vertices: 'too detailed to extrude: it stays flat',
  outline_too_complex: 'its outline is too complex to extrude: it stays flat',
  too_many_letters: 'over 2,000 letters: it stays flat',
  not_outlined: 'its font could not be read for 3D: it stays flat',
  paint_not_extruded: 'strokes and extra fills do not extrude: it stays flat',
  bevel_clamped: 'the bevel is narrowed where the outline is too thin for it',
  plane_settings: 'its effects, layer styles, masks and corner pin show only while it is flat',
}

/**
 * Named characters take precedence over the code, and a code without a text is told as it is.
 */
function tellNotice({ code, characters }: SolidNotice): string {
  return characters
    ? `${characters} cannot be extruded (no outline in the font): it stays flat`
    : (NOTICE_TEXTS[code] ?? code)
}
