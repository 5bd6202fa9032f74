/*
 * Draws the limits of a request as a row of chips, each with a button that removes it and, for
 * most kinds of setting, a menu that changes it. The bar keeps no state: the caller owns `chips`
 * and `opening`, and hears of a change as a complete new RequestChips object. RequestChip picks
 * the menu by kind: HostedChoice for the lazily loaded voice and avatar pickers, a radio menu for
 * other settings, none for kinds outside settingKinds(). ScriptToggle joins a chip that has an
 * avatar.
 */
import type { KeyboardEvent, ReactNode } from 'react'
import { CHIP_KINDS } from '@/creation/home/prompt-chips'
import type { ChipKind, RequestChips } from '@/creation/records'
import { withEditorTexts } from '@/locales/runtime'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuTrigger,
} from '@/ui/kit/dropdown-menu'
import { CloseIcon } from '@/ui/kit/icons'
import { lazyPart } from '@/ui/kit/lazy-part'
import { useTranslate } from '@/ui/kit/use-translate'
import { Portrait } from '@/ui/panels/voices/portrait'
import { CHIP_ICONS, chipOptionId, chipOptions, chipValueLabel, settingKinds } from './chip-kinds'
import './request-chip-bar.css'

const VoiceSelector = lazyPart(
  async () => (await withEditorTexts(import('@/ui/panels/voices/voice-selector'))).VoiceSelector,
  ChipAlone,
)
const AvatarPicker = lazyPart(
  async () => (await withEditorTexts(import('@/ui/panels/voices/avatar-picker'))).AvatarPicker,
  ChipAlone,
)

interface RequestChipBarProps {
  chips: RequestChips
  disabled: boolean
  /** The kind whose menu is open; it shows before it has a value. */
  opening: ChipKind | null
  onOpeningChange(kind: ChipKind | null): void
  /**
   * Gets the full set and not a patch. Merging it into the old chips would bring a removed kind
   * back.
   */
  onChange(chips: RequestChips): void
}

/** What the agent has to keep to. */
export function RequestChipBar(props: RequestChipBarProps) {
  const { chips, opening } = props
  const translate = useTranslate()
  // Filtering CHIP_KINDS keeps the row in one order, however the values were set. The kind being
  // opened counts even without a value, because its menu needs a chip to hang on.
  const kinds = CHIP_KINDS.filter((kind) => chips[kind] !== undefined || kind === opening)
  if (kinds.length === 0) return null
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be a flex row in every browser.
    <div
      className="quobrix-request-chips"
      data-testid="request-chips"
      role="group"
      aria-label={translate('composer.chips.label')}
    >
      {kinds.map((kind) => (
        <RequestChip key={kind} kind={kind} {...props} />
      ))}
    </div>
  )
}

function RequestChip(props: RequestChipBarProps & { kind: ChipKind }) {
  const { kind, chips, disabled, opening, onOpeningChange, onChange } = props
  const translate = useTranslate()
  const Icon = CHIP_ICONS[kind]
  const label = translate(`composer.chips.kinds.${kind}`)
  const value = chipValueLabel(kind, chips) ?? translate(`composer.chips.choose.${kind}`)
  const picture = kind === 'avatar' ? chips.avatar?.image : undefined

  const menu = {
    open: opening === kind,
    // As `opening` holds a single kind, opening one menu closes the other. A chip without a value
    // that is closed with no pick falls out of the bar again.
    onOpenChange: (isOpen: boolean) => onOpeningChange(isOpen ? kind : null),
  }
  const remove = () => {
    // The key is left out, not set to undefined: removing voice from { voice, language } gives {
    // language }.
    const { [kind]: _removed, ...kept } = chips
    // Needed besides onChange: a kind that is still `opening` stays in the bar even after its
    // value has gone.
    onOpeningChange(null)
    onChange(kept)
  }
  const removeByKey = (event: KeyboardEvent) => {
    // Other keys pass on unprevented, which leaves those that open a menu to the trigger around
    // the face.
    if (event.key !== 'Backspace' && event.key !== 'Delete') return
    event.preventDefault()
    remove()
  }
  // One button for all the branches below: it stands alone, is the trigger of the radio menu, or
  // is the child of a hosted picker.
  const face = (
    <button
      type="button"
      disabled={disabled}
      aria-label={translate('composer.chips.change', { label, value })}
      onKeyDown={removeByKey}
    >
      {picture ? <Portrait image={picture} /> : <Icon size={14} />}
      <span>{value}</span>
    </button>
  )
  // A kind without a setting can be removed here but not changed. In the radio menu an option
  // brings its own `chips`, spread over the present ones, so the kinds it does not name stay as
  // they are.
  return (
    <span className="quobrix-request-chip" data-testid="request-chip" data-chip={kind}>
      {!settingKinds().includes(kind) ? (
        face
      ) : kind === 'avatar' || kind === 'voice' ? (
        <HostedChoice kind={kind} chips={chips} onChange={onChange} {...menu}>
          {face}
        </HostedChoice>
      ) : (
        <DropdownMenu {...menu}>
          <DropdownMenuTrigger asChild>{face}</DropdownMenuTrigger>
          <DropdownMenuContent align="start">
            <DropdownMenuLabel>{label}</DropdownMenuLabel>
            <DropdownMenuRadioGroup value={chipOptionId(kind, chips) ?? ''}>
              {chipOptions(kind).map((option) => (
                <DropdownMenuRadioItem
                  key={option.id}
                  value={option.id}
                  className="quobrix-choice"
                  onSelect={() => onChange({ ...chips, ...option.chips })}
                >
                  <span>{option.label}</span>
                  {option.hint && <small>{option.hint}</small>}
                </DropdownMenuRadioItem>
              ))}
            </DropdownMenuRadioGroup>
          </DropdownMenuContent>
        </DropdownMenu>
      )}
      {chips.avatar && kind === 'avatar' && <ScriptToggle {...props} avatar={chips.avatar} />}
      <button
        type="button"
        disabled={disabled}
        aria-label={translate('composer.chips.remove', { label })}
        onClick={remove}
      >
        <CloseIcon size={12} />
      </button>
    </span>
  )
}

interface HostedChoiceProps extends Pick<RequestChipBarProps, 'chips' | 'onChange'> {
  kind: 'avatar' | 'voice'
  open: boolean
  onOpenChange(isOpen: boolean): void
  children: ReactNode
}

/** Until its picker has come. */
function ChipAlone({ children }: { children?: ReactNode }) {
  // Drawing the children keeps the chip's face in place while the picker loads; the other props
  // are dropped.
  return children
}

/**
 * `menu` takes open and onOpenChange along to whichever picker is drawn. The voice picker also
 * gets the code of the language chip. A pick is copied field by field, so nothing else from the
 * picked record enters the request.
 */
function HostedChoice({ kind, chips, onChange, children, ...menu }: HostedChoiceProps) {
  return kind === 'voice' ? (
    <VoiceSelector
      {...menu}
      selectedId={chips.voice?.id}
      language={chips.language?.code}
      onPick={({ id, name }) => onChange({ ...chips, voice: { id, name } })}
    >
      {children}
    </VoiceSelector>
  ) : (
    <AvatarPicker
      {...menu}
      selectedId={chips.avatar?.id}
      // The agent writes the script of a new presenter.
      onPick={({ id, name, image }) => onChange({ ...chips, avatar: { id, name, image } })}
    >
      {children}
    </AvatarPicker>
  )
}

const SCRIPT_AUTHORS = ['agent', 'mine'] as const

/** Who writes what the presenter says. */
function ScriptToggle(props: RequestChipBarProps & { avatar: NonNullable<RequestChips['avatar']> }) {
  const translate = useTranslate()
  const { chips, disabled, onChange } = props
  // Splitting the script off leaves `avatar` as the chip looks when the agent writes.
  const { script, ...avatar } = props.avatar
  const author = script ?? 'agent'
  const value = translate(`composer.chips.script.${author}`)
  // The agent's authorship is stored as a missing script: { id, name, image, script: 'mine' } goes
  // back to { id, name, image }. A presenter fresh from AvatarPicker has no script either, and so
  // reads as 'agent'.
  const choose = (next: string) =>
    onChange({ ...chips, avatar: next === 'mine' ? { ...avatar, script: 'mine' } : avatar })
  return (
    <DropdownMenu>
      <DropdownMenuTrigger
        data-testid="avatar-script"
        disabled={disabled}
        aria-label={translate('composer.chips.script.change', { value })}
      >
        <span>{value}</span>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start">
        <DropdownMenuLabel>{translate('composer.chips.script.label')}</DropdownMenuLabel>
        <DropdownMenuRadioGroup value={author} onValueChange={choose}>
          {SCRIPT_AUTHORS.map((id) => (
            <DropdownMenuRadioItem key={id} value={id} className="quobrix-choice">
              <span>{translate(`composer.chips.script.${id}`)}</span>
              <small>{translate(`composer.chips.script.${id}Hint`)}</small>
            </DropdownMenuRadioItem>
          ))}
        </DropdownMenuRadioGroup>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
