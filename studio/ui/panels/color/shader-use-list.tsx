/*
 * Lists the places where a shader draws and lets each one have its own copy. Uses as an effect and
 * as a transition are gathered from the stores into plain rows, which the shared table draws. A
 * row on the open timeline can be selected and forked, while others are only named. Forking
 * duplicates the shader for that one place and opens the copy in the editor.
 */
import { freeName } from '@/base/free-name'
import { newId } from '@/base/ids'
import type { Translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { CompositionsStore } from '@/document/core/compositions-store'
import { ItemsStore } from '@/document/core/items-store'
import { SelectionStore } from '@/document/core/selection-store'
import { ShadersStore } from '@/document/core/shaders-store'
import { findTransition, TransitionsStore } from '@/document/core/transitions-store'
import type { CustomShaderDefinition } from '@/document/records'
import { duplicateShader } from '@/gpu/shaders/shader-commands'
import { shaderEffectUses, shaderTransitionUses } from '@/gpu/shaders/shader-uses'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { ShaderEditorStore, type ShaderTarget } from './shader-editor-store'
import { ShaderTable } from './shader-table'
import './shader-use-list.css'

interface ShaderUse {
  key: string
  label: string
  /** Both only on the timeline that is open. */
  select?(): void
  /**
   * The place that would get the copy, in the form the editor store also takes.
   */
  fork?: ShaderTarget
}

/** Where the shader draws; each place can have a copy of its own. */
export function ShaderUseList({ shader }: { shader: CustomShaderDefinition }) {
  const translate = useTranslate()
  // `shaderUses` reads these stores, so the list is drawn anew when they change.
  useStore(ItemsStore, (state) => state.items)
  useStore(TransitionsStore, (state) => state.transitions)
  useStore(CompositionsStore, (state) => state.compositions)
  const isTransition = shader.kind === 'transition'
  return (
    <ShaderTable
      title={translate('shaderEditor.uses.title')}
      empty={translate(isTransition ? 'shaderEditor.uses.emptyTransition' : 'shaderEditor.uses.empty')}
      rows={shaderUses(shader, translate)}
      keyOf={({ key }) => key}
    >
      {({ label, select, fork }) => (
        <div className="quobrix-shader-use">
          {select ? (
            <button type="button" onClick={select}>
              {label}
            </button>
          ) : (
            <span>{label}</span>
          )}
          {fork && (
            <Button variant="ghost" size="xs" onClick={() => copyShader(shader, fork)}>
              {translate(isTransition ? 'shaderEditor.uses.forkTransition' : 'shaderEditor.uses.fork')}
            </Button>
          )}
        </div>
      )}
    </ShaderTable>
  )
}

/** The copy is open in the editor afterwards, and draws where it was asked for. */
export function copyShader({ id, name }: CustomShaderDefinition, target: ShaderTarget = {}): void {
  // All project names count as taken, the original's too, so the copy gets a name of its own.
  const names = new Set(ShadersStore.getState().shaders.map((shader) => shader.name))
  const copyId = newId()
  // The id is made beforehand, because the editor needs it right after. With the default target
  // both places are undefined, and the copy is not asked for at any one place.
  duplicateShader(id, copyId, freeName(name, names, ' '), target.itemId, target.transitionId)
  ShaderEditorStore.getState().open({ shaderId: copyId, ...target })
}

/**
 * Reads the stores directly and subscribes to nothing; the component that calls it must do so for
 * the rows to stay current.
 */
function shaderUses({ id }: CustomShaderDefinition, translate: Translate): ShaderUse[] {
  const { itemById } = ItemsStore.getState()
  const { selectItems, selectTransition } = SelectionStore.getState()
  // One clip can carry the shader more than once, so the key joins item and effect id.
  const effects = shaderEffectUses(id).map(({ itemId, effectId }): ShaderUse => {
    // An item that is not among the open timeline's items gives undefined. Its row then says it
    // lies in a composition, and has neither select nor fork. An item with an empty label shows
    // its type.
    const item = itemById.get(itemId)
    return {
      key: `${itemId}:${effectId}`,
      label: item ? item.label || item.type : translate('shaderEditor.uses.inComposition'),
      ...(item && { select: () => selectItems([itemId]), fork: { itemId, effectId } }),
    }
  })
  // The key's prefix keeps these rows apart from the effect rows in the same list.
  const transitions = shaderTransitionUses(id).map(({ transitionId, open }): ShaderUse => {
    // Looked up only when the use is on the open timeline; if it is not, or nothing is found, the
    // row gets the general label and no actions.
    const found = open && findTransition(transitionId)
    // A clip that is not found gives an empty name rather than an error.
    const labelOf = (clipId: string) => itemById.get(clipId)?.label ?? ''
    return {
      key: `transition:${transitionId}`,
      ...(found
        ? {
            label: translate('shaderEditor.uses.transition', {
              from: labelOf(found.leftClipId),
              to: labelOf(found.rightClipId),
            }),
            select: () => selectTransition(transitionId),
            fork: { transitionId },
          }
        : { label: translate('shaderEditor.uses.transitionElsewhere') }),
    }
  })
  return [...effects, ...transitions]
}
