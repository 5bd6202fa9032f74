import { useSyncExternalStore } from 'react'
import type { Transition } from '@/document/records'
import { getCustomShader, subscribeCustomShaders } from '@/gpu/shaders/custom-shaders'
import { useTranslate } from '@/ui/kit/use-translate'
import { CustomShaderFooter } from '../inspector/shader-status-line'
import type { TransitionLiveEdit } from './live-edit'
import { ParameterRow } from './parameter-row'

interface ShaderParametersProps {
  transition: Transition
  shaderId: string
  edit: TransitionLiveEdit
}

/** The settings of the shader that draws the transition. */
export function ShaderParameters({ transition, shaderId, edit }: ShaderParametersProps) {
  const translate = useTranslate()
  const shader = useSyncExternalStore(subscribeCustomShaders, () => getCustomShader(shaderId))
  if (!shader) {
    return <p className="quobrix-inspector-note">{translate('editor.transitionPanel.missingShader')}</p>
  }
  const values = transition.shaderValues ?? {}
  return (
    <>
      {transition.id && <CustomShaderFooter definition={shader} use={{ transitionId: transition.id }} />}
      {Object.entries(shader.params).map(([key, spec]) => {
        const withValue = (value: number | string | boolean) => ({
          shaderValues: { ...values, [key]: value },
        })
        return (
          <ParameterRow
            key={key}
            parameter={{ ...spec, key, standard: spec.default }}
            stored={values[key]}
            onShow={(value) => edit.show(withValue(value))}
            onCommit={(value) => edit.commit(withValue(value))}
            onCancel={edit.cancel}
            onReset={() => {
              const { [key]: _gone, ...shaderValues } = values
              edit.commit({ shaderValues })
            }}
          />
        )
      })}
    </>
  )
}
