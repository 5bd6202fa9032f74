/*
 * Offers ways to make or import a shader and lists those in the project. The list follows
 * ShadersStore, so shaders added or removed elsewhere show up here too. Clicking a tile applies
 * its shader, while the buttons beside it open or copy the shader and remove it. The open or copy
 * button gets only an effect type and finds the shader in the store itself.
 */
import { FileDown, Plus, Shapes, WandSparkles } from 'lucide'
import { useStore } from '@/base/use-store'
import { ShadersStore } from '@/document/core/shaders-store'
import type { CustomShaderDefinition } from '@/document/records'
import { effectTypeOfShader, shaderIdOfEffectType } from '@/document/values/custom-shader'
import { removeShader } from '@/gpu/shaders/shader-commands'
import { Button, IconButton } from '@/ui/kit/button'
import { ButtonMenu, DropdownMenuItem } from '@/ui/kit/dropdown-menu'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { RemoveIcon } from '../inspector/property-rows'
import { TransitionPreview } from '../presets/transition-preview'
import { ShaderEditorStore } from './shader-editor-store'
import './shader-library-tools.css'
import { applyProjectShader, createShader } from './shader-starters'
import { copyShader } from './shader-use-list'

/**
 * Icons are made once for the module: a component created during render would be a new type each
 * time and be mounted again.
 */
const NewIcon = createIcon(Plus, 'NewIcon')
const ImportIcon = createIcon(FileDown, 'ImportIcon')
const EffectIcon = createIcon(WandSparkles, 'ShaderEffectIcon')
const GeneratorIcon = createIcon(Shapes, 'ShaderGeneratorIcon')
/**
 * This is the order of the menu; each word goes to createShader and also ends a translation key.
 */
const KINDS = ['effect', 'generator', 'transition'] as const

/** New shaders, and those that the project has. */
export function ShaderLibraryTools() {
  const translate = useTranslate()
  // With an empty list the heading is left out, but the buttons for a new shader and an import
  // stay.
  const shaders = useStore(ShadersStore, (state) => state.shaders)
  return (
    <section className="quobrix-shader-tools" aria-label={translate('shaderEditor.own')}>
      <div>
        <ButtonMenu
          button={
            <Button variant="secondary" size="xs" data-new-shader-tile="">
              <NewIcon />
              {translate('shaderEditor.newShader')}
            </Button>
          }
          align="start"
        >
          {KINDS.map((kind) => (
            <DropdownMenuItem key={kind} onSelect={() => createShader(kind)}>
              {translate(`shaderEditor.kinds.${kind}`)}
            </DropdownMenuItem>
          ))}
        </ButtonMenu>
        <Button
          variant="secondary"
          size="xs"
          data-import-shader-tile=""
          onClick={() => ShaderEditorStore.getState().openImport({})}
        >
          <ImportIcon />
          {translate('shaderImport.tile')}
        </Button>
      </div>
      {shaders.length > 0 && <h3>{translate('shaderEditor.own')}</h3>}
      <ul>
        {shaders.map((shader) => (
          <li key={shader.id}>
            <button
              type="button"
              data-tooltip={shader.description}
              onClick={() => applyProjectShader(shader)}
            >
              <span className="quobrix-library-picture">
                <ShaderPicture shader={shader} />
              </span>
              <span>{shader.name}</span>
            </button>
            <ShaderLibraryTileAction effectId={effectTypeOfShader(shader.id)} />
            <IconButton
              label={translate('shaderEditor.delete', { name: shader.name })}
              icon={RemoveIcon}
              onClick={() => removeShader(shader.id, true)}
            />
          </li>
        ))}
      </ul>
    </section>
  )
}

/** A transition plays between two sample shots; the others stand for their kind. */
function ShaderPicture({ shader: { id, kind } }: { shader: CustomShaderDefinition }) {
  // Only this kind uses the id; the other pictures are the same for every shader of their kind.
  if (kind === 'transition') return <TransitionPreview presentationId="shader" shaderId={id} active={false} />
  return kind === 'effect' ? <EffectIcon /> : <GeneratorIcon />
}

/** Opens a shader in the editor; one of the library as a copy that can be changed. */
function ShaderLibraryTileAction({ effectId }: { effectId: string }) {
  const translate = useTranslate()
  const shaders = useStore(ShadersStore, (state) => state.shaders)
  // The tile made the effect type from the shader's id; here it is turned back into the id and
  // looked up.
  const shader = shaders.find(({ id }) => id === shaderIdOfEffectType(effectId))
  // An effect type that belongs to no shader in the project gets no button.
  if (!shader) return null
  // The presence of origin.library decides, whatever its value, both what the button says and what
  // it does.
  const isOfLibrary = shader.origin?.library !== undefined
  const label = translate(isOfLibrary ? 'shaderEditor.library.duplicate' : 'shaderEditor.editShader')
  // Only a shader without that mark goes to the editor under its own id.
  const open = () =>
    isOfLibrary ? copyShader(shader) : ShaderEditorStore.getState().open({ shaderId: shader.id })
  // The visible text is the same on many tiles, so the accessible name adds the shader's name.
  return (
    <Button variant="ghost" size="xs" aria-label={`${label}: ${shader.name}`} onClick={open}>
      {label}
    </Button>
  )
}
