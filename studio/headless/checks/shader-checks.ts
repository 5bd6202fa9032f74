/*
 * Puts one shader through admission and times its frames, and renders a project twice with the GPU
 * device destroyed during the second render. Both rest on the device from requestCachedDevice, and
 * watchedDevice adds a record of its loss for callers that draw on it. The probe needs its shader
 * registered before it asks for admission, and it replaces the admission's observe for as long as
 * it draws.
 */
import { encodeBase64 } from '@/base/base64'
import { secondsToFrames } from '@/base/seconds-to-frames'
import type { CustomShaderDefinition, EffectValues } from '@/document/records'
import { EffectsPipeline } from '@/effects/pipeline'
import { requestCachedDevice } from '@/gpu/device'
import type { ShaderReport } from '@/gpu/records'
import { getCustomShader, syncCustomShaders } from '@/gpu/shaders/custom-shaders'
import { ShaderAdmission } from '@/gpu/shaders/shader-admission'
import { downloadUrl } from '../page/downloads'
import { renderProject } from '../page/render-project'
import type { RenderRequest } from '../records'
import { drawTestScene } from './test-scene'

interface AdmissionProbe {
  definition: CustomShaderDefinition
  width: number
  height: number
  mode: 'preview' | 'export'
  /** To draw once the shader may. */
  frames?: number
  values?: EffectValues
}

interface AdmissionAnswer {
  report: ShaderReport
  /** How long the admission took. */
  ms: number
  lost: string | null
  /** For each frame, with what the GPU took for each submission. */
  drawn: { wallMs: number; submissions: number[] }[]
  /**
   * Present only when the admission gives out a program for this size and mode.
   */
  program?: { envelopes: object; strikes: number; state?: string }
}

const FPS = 30

/** Tries one shader on this GPU, and times how it draws. */
export async function shaderAdmissionProbe(input: AdmissionProbe): Promise<AdmissionAnswer> {
  const { definition, width, height, mode, frames = 0, values = {} } = input
  const { device, loss } = await watchedDevice()
  syncCustomShaders([definition])
  const shader = getCustomShader(definition.id)!
  const admission = ShaderAdmission.forDevice(device)
  const startedAt = performance.now()
  const report = await admission.admit(shader, width, height, mode)
  const ms = performance.now() - startedAt

  const pipeline = await EffectsPipeline.create()
  pipeline?.setShaderMode(mode)
  const canvas = drawTestScene({ width, height })
  const drawn: AdmissionAnswer['drawn'] = []
  // Taken off its object here, so the wrapper below has to call it with the admission as its this.
  const { observe } = admission
  try {
    // A shader that is not ready draws no frame at all, and drawn stays empty.
    for (let frame = 0; frame < (report.state === 'ready' ? frames : 0); frame++) {
      const observed: ReturnType<typeof observe>[] = []
      // Wrapped anew for each frame, so that submissions land in that frame's own list. The result
      // is passed on unchanged, and the admission goes on as without the probe.
      admission.observe = (...work) => {
        const result = observe.apply(admission, work)
        observed.push(result)
        return result
      }
      const effect = {
        id: 'probe',
        type: shader.id,
        name: definition.name,
        enabled: true,
        params: values,
      } as const
      const frameStart = performance.now()
      pipeline?.applyEffectsToCanvas(canvas, [{ ...effect, timeSeconds: frame / FPS }])
      // The wall time ends when the GPU is done. The observed results are awaited only afterwards,
      // so waiting for them does not count.
      await device.queue.onSubmittedWorkDone()
      const wallMs = performance.now() - frameStart
      drawn.push({ wallMs, submissions: (await Promise.all(observed)).map((result) => result.ms) })
    }
  } finally {
    // Put back even when a frame throws, otherwise later work on this admission would still fill
    // the probe's list.
    admission.observe = observe
    pipeline?.destroy()
  }
  // Asked after the drawing, so that envelopes and strikes include what the frames brought about.
  const program = admission.drawable(shader, width, height, mode)
  return {
    report,
    ms,
    lost: loss.text,
    drawn,
    ...(program && {
      program: {
        envelopes: Object.fromEntries(program.envelopes),
        strikes: program.strikes,
        state: admission.report(shader.custom)?.state,
      },
    }),
  }
}

/** Renders twice and takes the GPU away in the middle of the second time: both files must be the same film. */
export async function checkShaderDeviceLoss({
  atFrame,
  ...request
}: RenderRequest & { atFrame: number }): Promise<{
  destroyed: boolean
  /** The render began anew afterwards. */
  restarted: boolean
  clean: string
  interrupted: string
}> {
  // Set at the end of the clean render and needed during the second, where progress comes only as
  // a percentage. That is why the clean render has to finish first.
  let frameCount = 0
  let destroyed = false
  let restarted = false
  const render = async (name: string, onProgress?: (percent: number) => void) => {
    const project = { ...request.project, name }
    const { fileName, durationSeconds } = await renderProject({ ...request, project }, onProgress)
    frameCount = secondsToFrames(durationSeconds, request.settings.fps)
    const file = await fetch(downloadUrl(fileName)!)
    return encodeBase64(new Uint8Array(await file.arrayBuffer()))
  }
  const clean = await render('shader-clean')
  const interrupted = await render('shader-interrupted', (percent) => {
    const frame = Math.floor((percent / 100) * frameCount)
    // Progress that falls below atFrame after the loss means that the render started over. With 60
    // frames and atFrame 20, a report of 50 percent is frame 30 and destroys the device, and a
    // later 10 percent is frame 6 and counts as a restart.
    if (destroyed) restarted ||= frame < atFrame
    else if (frame >= atFrame) {
      destroyed = true
      // The callback does not wait for this, so the device goes away while the render is running.
      void requestCachedDevice().then((device) => device?.destroy())
    }
  })
  return { destroyed, restarted, clean, interrupted }
}

export async function watchedDevice(): Promise<{ device: GPUDevice; loss: { text: string | null } }> {
  const device = await requestCachedDevice()
  if (!device) throw new Error('No WebGPU device')
  const loss: { text: string | null } = { text: null }
  // Not awaited, because the promise stays open for as long as the device lives. The text is
  // written into a shared object so that callers holding it see a later loss, and null means none
  // so far.
  device.lost.then(({ reason, message }) => {
    loss.text = `${reason}: ${message}`
  })
  return { device, loss }
}
