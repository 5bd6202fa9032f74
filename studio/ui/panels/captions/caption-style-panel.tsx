/*
 * Edits the look of the selected captions, section by section. Each section gets the look as it is
 * stored and the recipe resolved from it: the recipe gives most of the values to show, while the
 * look tells whether something was set, switched off or left alone. Dragging a slider or trying a
 * colour sends a passing patch to onTry, and settling on a value sends a patch to onChange. The
 * main text, spoken and primary highlight colours go another way, through rows that take the
 * caption ids and a property name. Without captions or a look there is just a button to generate
 * them.
 */
import type { CaptionPresentation, CaptionRecipe, CaptionWordStyle } from '@/document/records'
import { captionMotions } from '@/text/captions/caption-motion'
import { resolveCaptionRecipe } from '@/text/captions/recipes'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { ChoiceRow, SwitchRow } from '../inspector/choice-rows'
import { PropertySection } from '../inspector/property-rows'
import { useFontChoices } from '../text/font-choices'
import type { LookPatch } from './caption-edits'
import { FontRows, FontWeightRow } from './font-rows'
import { KeyedColorRow, LookColorRow, LookSliderRow, SegmentedRow } from './look-rows'
import { SaveLookButton } from './save-look-button'
import { GRADES, shadowGrade, shadowOfGrade, strokeGrade, strokeOfGrade } from './stroke-and-shadow'

interface CaptionStylePanelProps {
  captionIds: readonly string[]
  presentation: CaptionPresentation | undefined
  /** Shows a change on the canvas; null takes back what was shown. */
  onTry(patch: LookPatch | null): void
  /**
   * Takes the value that was settled on. A null inside a patch is a value of its own, as for a
   * plate that is switched off, and differs from leaving the field out.
   */
  onChange(patch: LookPatch): void
  onGenerate(): void
}

/**
 * The sections are rendered once a look and a recipe are known, so both are required here.
 * Generating belongs to the state before that and is left out.
 */
interface SectionProps extends Omit<CaptionStylePanelProps, 'presentation' | 'onGenerate'> {
  look: CaptionPresentation
  recipe: CaptionRecipe
}

/** Tunes how captions look. */
export function CaptionStylePanel({ onGenerate, presentation, ...owner }: CaptionStylePanelProps) {
  const translate = useTranslate()
  // An empty selection counts as having no recipe, even if a presentation is passed along with it.
  const recipe = owner.captionIds.length > 0 ? resolveCaptionRecipe(presentation) : null
  if (!presentation || !recipe) {
    return (
      <div className="quobrix-caption-generate">
        <Button variant="secondary" size="sm" onClick={onGenerate}>
          {translate('transcript.generate')}
        </Button>
      </div>
    )
  }
  // The ids and both callbacks pass through unchanged, so a new section needs nothing but these
  // same props.
  const section = { ...owner, look: presentation, recipe }
  return (
    <>
      <FontSection {...section} />
      <EffectsSection {...section} />
      <CaptionSection {...section} />
      <HighlightSection {...section} />
      <EmphasisSection {...section} />
      <StrokeSection {...section} />
      <ShadowSection {...section} />
      <EmojiSection {...section} />
      <AnimationSection {...section} />
      <footer className="quobrix-caption-save">
        <SaveLookButton presentation={presentation} />
      </footer>
    </>
  )
}

/**
 * Casing lies beside the word styles in a patch, not inside them. A change from the font rows that
 * holds a casing is therefore sent as casing alone, and any other goes under the default word
 * style. The size is a factor kept on the look, and 1 stands for none set.
 */
function FontSection({ look, recipe, captionIds, onTry, onChange }: SectionProps) {
  const translate = useTranslate()
  const words = recipe.wordStyles.default
  return (
    <PropertySection title={translate('captionEditor.sections.font')}>
      <FontRows
        style={words}
        casing={recipe.casing}
        onChange={({ casing, ...style }) =>
          onChange(casing ? { casing } : { wordStyles: { default: style } })
        }
      />
      <LookSliderRow
        label={translate('captionEditor.size')}
        value={look.fontSizeMultiplier ?? 1}
        min={0.5}
        max={2.5}
        step={0.05}
        suffix="×"
        onLiveChange={(fontSizeMultiplier) => onTry({ fontSizeMultiplier })}
        onCommit={(fontSizeMultiplier) => onChange({ fontSizeMultiplier })}
      />
      <KeyedColorRow
        label={translate('captionEditor.fontColor')}
        captionIds={captionIds}
        property="captionColor"
        color={words.color ?? '#ffffff'}
      />
    </PropertySection>
  )
}

/** The plate behind the lines. */
function EffectsSection({ look, recipe, onTry, onChange }: SectionProps) {
  const translate = useTranslate()
  // Three cases: undefined on the look falls back to the recipe's plate, null means switched off,
  // and an object is used as it is. A recipe with a plate and a look with null thus gives
  // undefined, and the switch shows off.
  const plate = look.background === undefined ? recipe.background : (look.background ?? undefined)
  // The order of the spread matters: defaults first, then the plate, then the new colour. A plate
  // with radius 20 and no padding keeps 20 and gets 14. Switching on starts with no plate, so it
  // gives black with 12 and 14, whatever the recipe has.
  const sized = (color: string) => ({ radius: 12, padding: 14, ...plate, color })
  return (
    <PropertySection title={translate('captionEditor.sections.effects')}>
      <SwitchRow
        label={translate('captionEditor.plate')}
        checked={plate !== undefined}
        onChange={(isOn) => onChange({ background: isOn ? sized('#000000') : null })}
      />
      {plate && (
        <>
          <LookColorRow
            label={translate('captionEditor.plateColor')}
            color={plate.color}
            onTry={(color) => onTry(color ? { background: sized(color) } : null)}
            onCommit={(color) => onChange({ background: sized(color) })}
          />
          {(['padding', 'radius'] as const).map((field) => (
            <LookSliderRow
              key={field}
              label={translate(`captionEditor.${field}`)}
              value={plate[field] ?? 0}
              min={0}
              max={60}
              step={1}
              onLiveChange={(value) => onTry({ background: { ...plate, [field]: value } })}
              onCommit={(value) => onChange({ background: { ...plate, [field]: value } })}
            />
          ))}
        </>
      )}
    </PropertySection>
  )
}

/** Where the lines stand and how many words they hold. */
function CaptionSection({ look, recipe, onTry, onChange }: SectionProps) {
  const translate = useTranslate()
  // Both axes are filled in because a change sends the whole position. Moving a look without a
  // position to 30 across sends 30 and 75, so the height shown is also the one stored.
  const position = { xPercent: 50, yPercent: 75, ...look.position }
  return (
    <PropertySection title={translate('captionEditor.sections.caption')} defaultOpen={false}>
      {(['xPercent', 'yPercent'] as const).map((axis) => (
        <LookSliderRow
          key={axis}
          label={translate(`captionEditor.${axis}`)}
          value={position[axis]}
          min={0}
          max={100}
          step={1}
          suffix="%"
          onLiveChange={(value) => onTry({ position: { ...position, [axis]: value } })}
          onCommit={(value) => onChange({ position: { ...position, [axis]: value } })}
        />
      ))}
      {GROUPING.map(({ field, max }) => (
        <LookSliderRow
          key={field}
          label={translate(`captionEditor.${field}`)}
          value={recipe.grouping[field]}
          min={1}
          max={max}
          step={1}
          onLiveChange={(value) => onTry({ grouping: { [field]: value } })}
          onCommit={(value) => onChange({ grouping: { [field]: value } })}
        />
      ))}
    </PropertySection>
  )
}

/**
 * The field names index the recipe's grouping and end the translation keys. Declaring this below
 * its use works because it is read when the section renders, after the module has run. Both
 * sliders start at 1, as a page without words or lines would show nothing.
 */
const GROUPING = [
  { field: 'maxWordsPerPage', max: 24 },
  { field: 'maxLinesPerPage', max: 6 },
] as const

function HighlightSection({ recipe, captionIds, onTry, onChange }: SectionProps) {
  const translate = useTranslate()
  const { wordStyles } = recipe
  const plain = wordStyles.default.color ?? '#ffffff'
  // Falls back from the emphasis colour to that of the spoken word, then to the plain one. With
  // white text, a yellow spoken word and no emphasis colour, the primary, secondary and accent
  // rows all show yellow. These are colours to show; nothing is stored until one is picked.
  const main = wordStyles.emphasis?.color ?? wordStyles.active?.color ?? plain
  return (
    <PropertySection title={translate('captionEditor.sections.highlight')} defaultOpen={false}>
      <KeyedColorRow
        label={translate('captionEditor.spokenWord')}
        captionIds={captionIds}
        property="captionActiveColor"
        color={wordStyles.active?.color ?? plain}
      />
      <KeyedColorRow
        label={translate('captionEditor.emphasis.primary')}
        captionIds={captionIds}
        property="captionEmphasisColor"
        color={main}
      />
      {(['secondary', 'accent'] as const).map((role) => (
        <LookColorRow
          key={role}
          label={translate(`captionEditor.emphasis.${role}`)}
          color={wordStyles[role]?.color ?? main}
          onTry={(color) => onTry(color ? { wordStyles: { [role]: { color } } } : null)}
          onCommit={(color) => onChange({ wordStyles: { [role]: { color } } })}
        />
      ))}
    </PropertySection>
  )
}

function EmphasisSection({ recipe, onTry, onChange }: SectionProps) {
  const translate = useTranslate()
  const fonts = useFontChoices()
  // Emphasis is laid over the default style, so a row shows the default's font or colour where
  // emphasis has none of its own.
  const style = { ...recipe.wordStyles.default, ...recipe.wordStyles.emphasis }
  // Holds just the field that was touched. Passing the merged style instead would copy the
  // defaults into the emphasis, and later changes to the default style would no longer reach it.
  const patchOf = (emphasis: CaptionWordStyle): LookPatch => ({ wordStyles: { emphasis } })
  // A background colour always travels with its radius and padding, in ems. A style with a radius
  // of 0.3 and no padding sends 0.3 and 0.1.
  const plate = (backgroundColor: string) => ({
    backgroundColor,
    backgroundRadiusEm: style.backgroundRadiusEm ?? 0.12,
    backgroundPaddingEm: style.backgroundPaddingEm ?? 0.1,
  })
  return (
    <PropertySection title={translate('captionEditor.sections.emphasis')} defaultOpen={false}>
      <ChoiceRow
        label={translate('captionEditor.emphasisFont')}
        value={style.fontFamily ?? 'Inter'}
        options={fonts}
        onChange={(fontFamily) => onChange(patchOf({ fontFamily }))}
      />
      <FontWeightRow
        label={translate('captionEditor.emphasisWeight')}
        value={style.fontWeight}
        onChange={(fontWeight) => onChange(patchOf({ fontWeight }))}
      />
      <LookColorRow
        label={translate('captionEditor.fontColor')}
        color={style.color ?? '#ffffff'}
        onTry={(color) => onTry(color ? patchOf({ color }) : null)}
        onCommit={(color) => onChange(patchOf({ color }))}
      />
      <LookColorRow
        label={translate('captionEditor.backgroundColor')}
        color={style.backgroundColor ?? '#000000'}
        onTry={(color) => onTry(color ? patchOf(plate(color)) : null)}
        onCommit={(color) => onChange(patchOf(plate(color)))}
      />
      <LookSliderRow
        label={translate('captionEditor.emphasisSize')}
        value={style.fontSizeMultiplier ?? 1}
        min={0.75}
        max={2}
        step={0.05}
        suffix="×"
        onLiveChange={(fontSizeMultiplier) => onTry(patchOf({ fontSizeMultiplier }))}
        onCommit={(fontSizeMultiplier) => onChange(patchOf({ fontSizeMultiplier }))}
      />
    </PropertySection>
  )
}

function StrokeSection({ look, recipe, onTry, onChange }: SectionProps) {
  const translate = useTranslate()
  // An undefined stroke on the look means the recipe's, and null means none even where the recipe
  // has one. The fallback outside the parentheses covers both that null and a recipe without a
  // stroke, so the rows below can count on a width and a colour.
  const stroke = (look.stroke === undefined ? recipe.stroke : look.stroke) ?? { width: 0, color: '#000000' }
  return (
    <PropertySection title={translate('captionEditor.sections.stroke')} defaultOpen={false}>
      <SegmentedRow
        label={translate('captionEditor.strokeWeight')}
        value={strokeGrade(stroke.width)}
        options={GRADES.map((value) => gradeOption(value, translate))}
        onChange={(grade) => onChange({ stroke: strokeOfGrade(grade, stroke) })}
      />
      <LookColorRow
        label={translate('captionEditor.strokeColor')}
        color={stroke.color}
        onTry={(color) => onTry(color ? { stroke: { ...stroke, color } } : null)}
        onCommit={(color) => onChange({ stroke: { ...stroke, color } })}
      />
    </PropertySection>
  )
}

function ShadowSection({ look, recipe, onTry, onChange }: SectionProps) {
  const translate = useTranslate()
  // Tells undefined from null as the stroke does: a null on the look must not bring back the
  // recipe's shadow.
  const stored = (look.shadow === undefined ? recipe.shadow : look.shadow) ?? undefined
  // Stored fields win over these defaults, and no shadow at all reads as blur 0. A new colour
  // keeps the offsets and blur, while a new strength is worked out from the grade and colour
  // alone.
  const shadow = { offsetX: 0, offsetY: 2, blur: 0, color: '#000000', ...stored }
  return (
    <PropertySection title={translate('captionEditor.sections.shadow')} defaultOpen={false}>
      <SegmentedRow
        label={translate('captionEditor.shadowStrength')}
        value={shadowGrade(shadow.blur)}
        options={GRADES.map((value) => gradeOption(value, translate))}
        onChange={(grade) => onChange({ shadow: shadowOfGrade(grade, shadow.color) })}
      />
      <LookColorRow
        label={translate('captionEditor.shadowColor')}
        color={shadow.color}
        onTry={(color) => onTry(color ? { shadow: { ...shadow, color } } : null)}
        onCommit={(color) => onChange({ shadow: { ...shadow, color } })}
      />
    </PropertySection>
  )
}

/**
 * Emoji count as shown unless the look says false outright, so a look without the setting reads as
 * "top". Place and size are sent as separate patches, each with its one field.
 */
function EmojiSection({ look, onTry, onChange }: SectionProps) {
  const translate = useTranslate()
  return (
    <PropertySection title={translate('captionEditor.sections.emoji')} defaultOpen={false}>
      <SegmentedRow
        label={translate('captionEditor.displayEmoji')}
        value={look.emoji?.visible === false ? 'none' : 'top'}
        options={[
          ['top', translate('captionEditor.top')],
          ['none', translate('captionEditor.grades.none')],
        ]}
        onChange={(place) => onChange({ emoji: { visible: place === 'top' } })}
      />
      <LookSliderRow
        label={translate('captionEditor.emojiSize')}
        value={look.emoji?.sizeMultiplier ?? 1.3}
        min={0.6}
        max={2.5}
        step={0.05}
        suffix="×"
        onLiveChange={(sizeMultiplier) => onTry({ emoji: { sizeMultiplier } })}
        onCommit={(sizeMultiplier) => onChange({ emoji: { sizeMultiplier } })}
      />
    </PropertySection>
  )
}

function AnimationSection({ look, onTry, onChange }: SectionProps) {
  const translate = useTranslate()
  // A look without motion gets an empty object, so that each target reads as "none" and the speed
  // rows have something to read from.
  const { motion = {} } = look
  return (
    <PropertySection title={translate('captionEditor.sections.animations')} defaultOpen={false}>
      {(['caption', 'word', 'emoji'] as const).map((target) => (
        <ChoiceRow
          key={target}
          label={translate(`captionEditor.animationOf.${target}`)}
          value={motion[target] ?? 'none'}
          options={captionMotions.map(({ id }) => [id, translate(`captionEditor.motions.${id}`)])}
          onChange={(id) => onChange({ motion: { [target]: id } })}
        />
      ))}
      <MotionSpeedRows
        motion={motion}
        onTry={(speed) => onTry({ motion: speed })}
        onChange={(speed) => onChange({ motion: speed })}
      />
    </PropertySection>
  )
}

/**
 * The field is optional on a presentation; this takes the undefined away for the rows that need an
 * object.
 */
type Motion = NonNullable<CaptionPresentation['motion']>

/**
 * The callbacks speak of motion alone, not of a whole look patch. The caller puts the change where
 * it belongs, as AnimationSection does by wrapping it under motion.
 */
interface MotionSpeedRowsProps {
  motion: Motion
  onTry(change: Motion): void
  onChange(change: Motion): void
}

/**
 * A missing mode reads as dynamic, and the slider appears for manual alone. Turning to manual
 * sends just the mode, so without a stored speed the slider stands at 70 while the speed itself
 * stays unset until it is moved.
 */
export function MotionSpeedRows({ motion, onTry, onChange }: MotionSpeedRowsProps) {
  const translate = useTranslate()
  return (
    <>
      <SegmentedRow
        label={translate('captionEditor.speedMode')}
        value={motion.speedMode ?? 'dynamic'}
        options={(['dynamic', 'manual'] as const).map((value) => [
          value,
          translate(`captionEditor.speedModes.${value}`),
        ])}
        onChange={(speedMode) => onChange({ speedMode })}
      />
      {motion.speedMode === 'manual' && (
        <LookSliderRow
          label={translate('captionEditor.animationSpeed')}
          value={motion.speed ?? 70}
          min={1}
          max={100}
          step={1}
          onLiveChange={(speed) => onTry({ speed })}
          onCommit={(speed) => onChange({ speed })}
        />
      )}
    </>
  )
}

/** One letter has to do where four words would not fit. */
function gradeOption(value: (typeof GRADES)[number], translate: ReturnType<typeof useTranslate>) {
  // The order is value, short mark, full name. The const assertion keeps this a tuple with the
  // value's narrow type; a plain array would lose which place holds what.
  return [
    value,
    translate(`captionEditor.gradeMarks.${value}`),
    translate(`captionEditor.grades.${value}`),
  ] as const
}
