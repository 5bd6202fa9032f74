import { useNavigate, useParams } from '@tanstack/react-router'
import { useRef, useState } from 'react'
import { z } from 'zod'
import { newId } from '@/base/ids'
import { createLogger } from '@/base/logger'
import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { isSupportedProjectFps, MOTION_BLUR_LIMITS } from '@/document/values/canvas-rules'
import { createProject } from '@/storage/workspace/project-list'
import { launchProjectFromHome } from './project-launch'

export const DEFAULT_CANVAS = { width: 1920, height: 1080, fps: 30 }

const HEX_COLOR = /^#[0-9a-f]{6}([0-9a-f]{2})?$/i

const log = createLogger('NewProject')

export type NewProjectValues = z.infer<ReturnType<typeof newProjectSchema>>

/** Its messages are in the language of the given function. */
export function newProjectSchema(say: typeof translate) {
  const message = (rule: string) => say(`projects.validation.${rule}`)
  const { shutterAngle, shutterPhase, samplesPerFrame, adaptiveSampleLimit } = MOTION_BLUR_LIMITS
  const within = ([low, high]: readonly [number, number]) => z.number().min(low).max(high)
  return z.object({
    name: z
      .string()
      .min(1, message('nameRequired'))
      .max(100, message('nameTooLong'))
      .refine((name) => name.trim().length > 0, message('nameWhitespace')),
    description: z.string().max(500, message('descriptionTooLong')).optional(),
    width: z.int(message('widthInteger')).min(320, message('widthMin')).max(7680, message('widthMax')),
    height: z.int(message('heightInteger')).min(240, message('heightMin')).max(4320, message('heightMax')),
    fps: z
      .number()
      .min(1, message('fpsMin'))
      .max(240, message('fpsMax'))
      .refine(isSupportedProjectFps, message('fpsUnsupported')),
    backgroundColor: z.string().regex(HEX_COLOR, message('invalidHexColor')).optional(),
    colorBlending: z.enum(['linear', 'srgb']).optional(),
    textParentScale: z.enum(['scale', 'reflow']).optional(),
    motionBlur: z
      .object({
        shutterAngle: within(shutterAngle),
        shutterPhase: within(shutterPhase),
        samplesPerFrame: within(samplesPerFrame).int(),
        adaptiveSampleLimit: within(adaptiveSampleLimit).int(),
      })
      .partial()
      .optional(),
    colorSpace: z.enum(['srgb', 'display-p3']).optional(),
    loudness: z.enum(['off', 'social', 'web']).optional(),
  })
}

/** An untitled project with the usual settings, open as soon as it is there. One start at a time. */
export function useStartBlankProject(): { start(): Promise<void>; creating: boolean } {
  const navigate = useNavigate()
  const isInEditor = useParams({ strict: false }).projectId !== undefined
  const isRunning = useRef(false)
  const [creating, setCreating] = useState(false)

  const start = async () => {
    if (isRunning.current) return
    isRunning.current = true
    setCreating(true)
    const projectId = newId()
    const create = async () => {
      const name = translate('projects.form.untitledName')
      const { success, project, error } = await createProject(
        { name, description: '', ...DEFAULT_CANVAS },
        projectId,
      )
      if (!success || !project) throw new Error(error || 'Could not create the project.')
    }
    try {
      if (isInEditor) {
        await create()
        await navigate({ to: '/editor/$projectId', params: { projectId } })
      } else {
        await launchProjectFromHome({ projectId, prepare: create })
      }
    } catch (error) {
      reportFailedCreation(error)
    } finally {
      isRunning.current = false
      setCreating(false)
    }
  }
  return { start, creating }
}

export function reportFailedCreation(error: unknown): void {
  log.error('Failed to create project:', error)
  const description = (error instanceof Error && error.message) || translate('projects.tryAgain')
  notices.error(translate('projects.toasts.createFailed'), { description })
}
