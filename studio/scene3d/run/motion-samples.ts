/*
 * Decides whether a run needs motion blur and at how many moments, then supplies the scene at each
 * of them. A few probes across the shutter follow the corners of the blurring layers on screen,
 * and their travel sets the sample count. The caller gets that count and a function that captures
 * one moment when asked. Members already captured at the frame are reused where a layer stands
 * still.
 */
import {
  adaptiveSampleCount,
  changesContent,
  screenTravel,
  shutterSampleTimes,
} from '@/animation/values/shutter'
import type { Point } from '@/base/geometry'
import { coversFrame } from '@/document/core/item-rules'
import type { TimelineItem } from '@/document/records'
import { isExtrudedSolid } from '../extrusion/solid-notices'
import { projectPoint } from '../math/projection'
import type { SceneSamples, SceneSnapshot } from '../pass/records'
import type { CapturedMembers, SceneRunOptions } from './render-run'
import type { SceneMotionAccess } from './scene-capture'
import { isShutterOpen, type SceneRun } from './scene-runs'

/** Moments at which the way of a layer is looked at. */
const PROBES = 4

/** The moments of the open shutter that the run is drawn at; undefined when nothing in it blurs. */
export async function sceneMotionSamples(
  run: SceneRun,
  captured: CapturedMembers,
  options: SceneRunOptions,
): Promise<SceneSamples | undefined> {
  const { motion } = options
  const times = motion && (await motionBlurSampleTimes(run, motion, options))
  if (!motion || !times) return undefined
  return {
    count: times.length,
    // Nothing is captured until a moment is asked for, so an index must stay below the count.
    at: (index) => sceneSnapshotAt(run, captured, times[index]!, motion, options),
  }
}

async function motionBlurSampleTimes(
  run: SceneRun,
  motion: SceneMotionAccess,
  { frame, renderMode, view }: SceneRunOptions,
): Promise<number[] | null> {
  // The track order is paired up before filtering, since the index in the filtered list no longer
  // matches the run.
  const blurred = run.members.flatMap((member, at) =>
    member.motionBlur ? [{ member, trackOrder: run.trackOrders[at]! }] : [],
  )
  if (blurred.length === 0 || !isShutterOpen(motion.settings)) return null
  const paths = new Map<string, (Point | null)[]>()
  for (const [probe, time] of shutterSampleTimes(frame, PROBES, motion.settings).entries()) {
    // A given view replaces the scene's camera at each probe, so camera moves then add no travel.
    const camera = view ?? motion.sceneAt(time).camera
    for (const { member, trackOrder } of blurred) {
      const corners = await motion.cornersAt(member, trackOrder, time)
      for (const [corner, point] of corners.entries()) {
        const key = `${member.id}:${corner}`
        // Keeps a path's index equal to the probe: a corner first met at probe 2 starts with two
        // nulls. A point that can't be projected is pushed as null for the same reason.
        const path = paths.get(key) ?? Array.from({ length: probe }, () => null)
        const projected = projectPoint(camera, point)
        path.push(projected && { x: projected[0], y: projected[1] })
        paths.set(key, path)
      }
    }
  }
  const samples = motion.settings?.samplesPerFrame ?? DEFAULT_SAMPLES
  // The travel is weighed against the samples per frame: a travel of 40 with 4 probes and 16
  // samples is passed on as 10, with 32 samples as 5. Changing content is reported separately,
  // since it can alter the picture without moving a corner.
  const count = adaptiveSampleCount(
    {
      travel: (screenTravel([...paths.values()]) * PROBES) / samples,
      contentChanges: blurred.some(({ member }) => changesContent(motion.keyframesOf(member.id))),
    },
    motion.settings,
    renderMode,
  )
  // A single sample would blur nothing, so null lets the run be drawn at the frame alone.
  return count > 1 ? shutterSampleTimes(frame, count, motion.settings) : null
}

const DEFAULT_SAMPLES = 16

/** Layers without motion blur stand still while the camera and the others move. */
async function sceneSnapshotAt(
  { members, trackOrders }: SceneRun,
  captured: CapturedMembers,
  time: number,
  motion: SceneMotionAccess,
  { frame, view, lightsOf }: SceneRunOptions,
): Promise<SceneSnapshot> {
  const scene = motion.sceneAt(time)
  const planes: SceneSnapshot['planes'][number][] = []
  const models: SceneSnapshot['models'][number][] = []
  const solids: SceneSnapshot['solids'][number][] = []
  for (const [at, member] of members.entries()) {
    const trackOrder = trackOrders[at]!
    // The shutter opens before the first frame of a clip, when the layer isn't there yet.
    const moment = member.motionBlur && coversFrame(member, time) ? time : frame
    // Uses the layer's own moment, so the material of a layer without motion blur stands still as
    // well.
    const lit = (item: TimelineItem) => ({ material: motion.materialAt(item, moment), trackOrder })
    if (member.type === 'model') {
      const model = await motion.captureModelAt(member, trackOrder, moment)
      if (model) models.push({ ...model, ...lit(member) })
      continue
    }
    // Set where the member was captured as planes at the frame; such a member isn't tried as a
    // solid again.
    const flat = captured.byMember.get(member.id)
    const solid =
      !flat && isExtrudedSolid(member) && (await motion.captureSolidAt(member, trackOrder, moment))
    if (solid) {
      solids.push({ ...solid, ...lit(member) })
      continue
    }
    const held = motion.surfaceHeldAt(member, trackOrder, moment)
    // The planes from the frame serve again when the moment is the frame itself. A solid that
    // yields nothing here has no such planes and is captured as a layer.
    const shown =
      moment === frame && flat
        ? flat
        : await motion.captureLayerAt(member, trackOrder, moment, held ? [held] : [])
    planes.push(...shown.map((plane) => ({ ...plane, ...lit(plane.item) })))
  }
  // The time is that of the sample even for layers held at the frame; lights and camera follow it,
  // unless a view is given.
  return { camera: view ?? scene.camera, frame: time, lights: lightsOf(scene), planes, models, solids }
}
