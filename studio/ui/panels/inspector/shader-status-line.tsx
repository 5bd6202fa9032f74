import { TriangleAlert } from 'lucide'
import { useEffect, useReducer } from 'react'
import type { GpuEffectDefinition } from '@/document/records'
import type { CompiledShader } from '@/gpu/records'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import './shader-status-line.css'
import { shaderStatusText } from './shader-status-text'
import { type ShaderUse, shaderEditor, shaderStatusTools } from './shader-tools'

const FaultIcon = createIcon(TriangleAlert, 'FaultIcon')

/** Whether the shader draws, and what can be done when it does not. */
export function ShaderStatusLine({ shader }: { shader: CompiledShader }) {
  const translate = useTranslate()
  const [, drawAgain] = useReducer((count: number) => count + 1, 0)
  useEffect(() => shaderStatusTools?.subscribeShaderStatus(drawAgain), [])
  const report = shaderStatusTools?.shaderStatus(shader)
  const status = report && shaderStatusText(report, translate)
  if (!status) return null
  const { text, tone, remedy } = status
  const help = () => {
    if (remedy === 'runAnyway') shaderStatusTools?.liftShaderQuarantine(shader)
    else shaderStatusTools?.resumeCustomShaders()
  }
  return (
    <div className="quobrix-shader-status" data-tone={tone} role="status">
      {tone === 'error' && <FaultIcon size={14} />}
      <span>{text}</span>
      {remedy && (
        <Button variant="secondary" size="xs" onClick={help}>
          {translate(`effects.shader.${remedy}`)}
        </Button>
      )}
    </div>
  )
}

/** Stands below the parameters of an effect or a transition that a custom shader draws. */
export function CustomShaderFooter({ definition, use }: { definition: GpuEffectDefinition; use: ShaderUse }) {
  const translate = useTranslate()
  const { custom } = definition
  if (!custom) return null
  return (
    <>
      <ShaderStatusLine shader={definition as CompiledShader} />
      {shaderEditor && (
        <div className="quobrix-shader-edit">
          <Button
            variant="ghost"
            size="xs"
            onClick={() => shaderEditor?.getState().open({ shaderId: custom.shaderId, ...use })}
          >
            {translate('shaderEditor.editShader')}
          </Button>
        </div>
      )}
    </>
  )
}
