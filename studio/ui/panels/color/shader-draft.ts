import { useEffect, useRef, useState } from 'react'
import type { Size } from '@/base/geometry'
import { useStore } from '@/base/use-store'
import { ShadersStore } from '@/document/core/shaders-store'
import type { CustomShaderDefinition } from '@/document/records'
import { requestCachedDevice } from '@/gpu/device'
import type { ShaderReport } from '@/gpu/records'
import { compileShaderEffect, syncCustomShaders } from '@/gpu/shaders/custom-shaders'
import { ShaderAdmission } from '@/gpu/shaders/shader-admission'
import { updateShader } from '@/gpu/shaders/shader-commands'
import { newShaderReport } from '@/gpu/shaders/shader-reports'
import { notifyShaderStatusChanged } from '@/gpu/shaders/shader-status'
import type { ShaderRename } from '@/gpu/shaders/stored-shader-uses'
import { templateCanvas } from '@/ui/shell/editor/add-layer'

const TYPING_PAUSE_MS = 300

interface Draft {
  /** The project's record that it began with. */
  base: CustomShaderDefinition
  shader: CustomShaderDefinition
  /** Names of the record by what the draft calls them. */
  renamed: Required<ShaderRename>
}

export interface ShaderDraft {
  shader: CustomShaderDefinition
  /** Null while it is tried, and while nothing has changed. */
  report: ShaderReport | null
  isChanged: boolean
  isCompiling: boolean
  change(shader: CustomShaderDefinition): void
  rename(list: keyof ShaderRename, from: string, shader: CustomShaderDefinition, to: string): void
  /** One step of the history. False when the draft can't draw, and so stays a draft. */
  save(): Promise<boolean>
}

/** What is typed draws in the viewer as soon as it can, and becomes the project's shader when it is saved. */
export function useShaderDraft(stored: CustomShaderDefinition): ShaderDraft {
  const [draft, setDraft] = useState(() => draftOf(stored))
  const [tried, setTried] = useState<{ shader: CustomShaderDefinition; report: ShaderReport } | null>(null)
  const shaders = useStore(ShadersStore, (state) => state.shaders)
  const drawn = useRef<CustomShaderDefinition | null>(null)
  const { shader, base, renamed } = draft
  const isChanged = shader !== base
  if (base !== stored) {
    // An undo or the agent changed the record; what was typed since stays.
    setDraft(isChanged && shader !== stored ? { ...draft, base: stored } : draftOf(stored))
  }

  useEffect(() => {
    if (!isChanged) return
    let isStale = false
    const timer = setTimeout(async () => {
      const report = await admitShaderPreview(shader, templateCanvas({ itemType: 'shape' }))
      if (isStale) return
      setTried({ shader, report })
      if (report.state !== 'ready') return
      drawn.current = shader
      drawInsteadOfStored(shader)
    }, TYPING_PAUSE_MS)
    return () => {
      isStale = true
      clearTimeout(timer)
    }
  }, [shader, isChanged])

  useEffect(() => {
    // The list that has just changed took the draft out of the viewer.
    if (drawn.current && shaders.some(({ id }) => id === drawn.current?.id)) {
      drawInsteadOfStored(drawn.current)
    }
  }, [shaders])

  useEffect(() => () => drawInsteadOfStored(null), [])

  const report = isChanged && tried?.shader === shader ? tried.report : null
  return {
    shader,
    report,
    isChanged,
    isCompiling: isChanged && !report,
    change: (next) => setDraft((current) => ({ ...current, shader: next })),
    rename(list, from, next, to) {
      const names = renamed[list]
      const original = Object.keys(names).find((name) => names[name] === from) ?? from
      setDraft({ ...draft, shader: next, renamed: { ...renamed, [list]: { ...names, [original]: to } } })
    },
    async save() {
      if (!isChanged) return true
      const { state } = report ?? (await admitShaderPreview(shader, templateCanvas({ itemType: 'shape' })))
      if (state !== 'ready') return false
      drawn.current = null
      updateShader(shader, renamed)
      return true
    },
  }
}

/** What is wrong with the text needs no GPU to be told. */
async function admitShaderPreview(
  shader: CustomShaderDefinition,
  { width, height }: Size,
): Promise<ShaderReport> {
  const compiled = compileShaderEffect(shader)
  const { custom } = compiled
  const fault = custom.issues.find(({ severity }) => severity === 'error')
  const device = fault ? null : await requestCachedDevice()
  if (device) return ShaderAdmission.forDevice(device).admit(compiled, width, height, 'preview')
  const { code, message } = fault ?? {
    code: 'gpu_required',
    message: 'Shaders need a GPU, and none is available.',
  }
  return { ...newShaderReport(custom, 'error'), code, message }
}

function draftOf(stored: CustomShaderDefinition): Draft {
  return { base: stored, shader: stored, renamed: { controls: {}, inputs: {} } }
}

function drawInsteadOfStored(draft: CustomShaderDefinition | null): void {
  const { shaders } = ShadersStore.getState()
  syncCustomShaders(shaders.map((shader) => (shader.id === draft?.id ? draft : shader)))
  notifyShaderStatusChanged()
}
