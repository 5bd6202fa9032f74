/*
 * Builds the shader definitions that create and update operations ask for, and refuses what a
 * shader may not become. Both paths end in the same check of controls, inputs and passes, which
 * runs on the finished definition, so an update is judged together with the fields it leaves
 * alone. A refusal goes through refuseField, which does not return, so the code after a failed
 * check can rely on it. Shaders that come from the library or were imported meet stricter rules
 * before anything is merged. The old and new definitions are compared by position to tell which
 * controls and inputs were renamed.
 */
import type { ShaderOperation } from '@quobrix/agent-core/operations/shaders'
import { withoutGaps } from '@quobrix/agent-core/plain-data'
import { newId } from '@/base/ids'
import { patchRecord } from '@/document/core/patch-record'
import type { CustomShaderDefinition, ShaderControl, ShaderPass } from '@/document/records'
import { checkShaderNames, controlIssue } from '@/document/values/custom-shader'
import { refuseField } from '../refusals'

type Operation<Type extends ShaderOperation['type']> = Extract<ShaderOperation, { type: Type }>
type TextEdit = NonNullable<Operation<'update'>['edits']>[number]

/**
 * The type and clientId are taken out by name so that the rest spread does not store them in the
 * definition; the planner keeps the clientId in its own map. The id is made here, so the same
 * operation planned twice gives two ids.
 */
export function newShader({
  type: _,
  clientId: _clientId,
  space = 'display',
  alpha = 'premultiplied',
  controls = [],
  inputs = [],
  passes,
  ...fields
}: Operation<'create'>): CustomShaderDefinition {
  const shader: CustomShaderDefinition = {
    ...fields,
    id: newId(),
    form: 'function',
    space,
    alpha,
    controls,
    inputs,
    ...(passes && { passes: storedPasses(passes) }),
  }
  checkDeclarations(shader)
  return shader
}

/** The full size goes without saying. */
function storedPasses(passes: NonNullable<Operation<'create'>['passes']>): ShaderPass[] {
  // A scale of 0.5 is stored, while a scale of 1 or none leaves the key out, so both ways of
  // asking for full size give the same record.
  return passes.map(({ scale, ...pass }) => ({ ...pass, ...(scale && scale !== 1 && { scale }) }))
}

/**
 * The planner compares the shader passed in with the result to find renamed fields, so the
 * original must stay as it was.
 */
export function changedShader(
  shader: CustomShaderDefinition,
  { type: _, shaderId: _shaderId, edits = [], passes, ...fields }: Operation<'update'>,
): CustomShaderDefinition {
  if (shader.origin?.library) {
    refuseField({
      code: 'shader_forbidden_construct',
      pointer: '/shaderId',
      message: `${shader.name} comes from the library and stays as it is.`,
      hint: 'Change a copy of it: duplicate makes one.',
    })
  }
  if (shader.form === 'module') checkImportedUpdate(shader, { edits, passes, ...fields })
  const next = patchRecord<CustomShaderDefinition>(shader, {
    ...withoutGaps(fields),
    ...(passes !== undefined && { passes: passes ? storedPasses(passes) : undefined }),
    source: editedSource(fields.source ?? shader.source, edits),
  })
  checkDeclarations(next)
  return next
}

/** Each edit works on what the one before it left. */
function editedSource(source: string, edits: readonly TextEdit[]): string {
  // With the source "a + b", a first edit from a to b leaves "b + b", so a second edit that looks
  // for b is refused as ambiguous.
  return edits.reduce((text, { find, replace }, index) => {
    const pointer = `/edits/${index}/find`
    const at = text.indexOf(find)
    if (at < 0) {
      refuseField({
        code: 'edit_not_found',
        pointer,
        message: 'The text to find is not in the source.',
        hint: 'Read the source with list_finishing_options shaders shaderId.',
      })
    }
    // Overlapping repeats count too.
    if (text.includes(find, at + 1)) {
      // In "aaa" the text "aa" starts at 0 and again at 1, so it is refused. An empty find matches
      // at every position and ends here as well.
      refuseField({
        code: 'edit_not_unique',
        pointer,
        message: 'The text to find occurs more than once.',
        hint: 'Include more of the surrounding code.',
      })
    }
    // Slicing puts the replacement in literally; String.replace would give patterns such as $& a
    // meaning of their own.
    return text.slice(0, at) + replace + text.slice(at + find.length)
  }, source)
}

function checkImportedUpdate(
  { name, controls, inputs }: CustomShaderDefinition,
  update: Omit<Operation<'update'>, 'type' | 'shaderId'>,
): void {
  // An empty source still counts as a change, but an empty list of edits does not. Edits are
  // reported under /source, and naming a space is refused even when it equals the present one.
  const fixed = update.source !== undefined || update.edits?.length ? 'source' : update.space && 'space'
  if (fixed) {
    refuseField({
      code: 'shader_forbidden_construct',
      pointer: `/${fixed}`,
      message: `${name} was imported: its code and colour space stay as translated.`,
      hint: 'Import the changed code again (import), or write a shade() function with create.',
    })
  }
  if (update.passes !== undefined) {
    refuseField({
      code: 'shader_forbidden_construct',
      pointer: '/passes',
      message: `${name} was imported: it draws in one pass, as translated.`,
      hint: 'Write the passes in a shader of your own with create.',
    })
  }
  // Joining the parts in order makes a control that was added, dropped, moved or renamed show up
  // as a difference, while labels, ranges and defaults stay out of the comparison.
  if (update.controls && update.controls.map(fixedPart).join() !== controls.map(fixedPart).join()) {
    refuseField({
      code: 'control_invalid',
      pointer: '/controls',
      message: `${name} was imported: its controls keep their number, order, types and option values.`,
      hint: 'Change labels, ranges and defaults only, or import the code again.',
    })
  }
  // The names of inputs may change here; just their number is held.
  if (!update.inputs || update.inputs.length === inputs.length) return
  refuseField({
    code: 'too_many_inputs',
    pointer: '/inputs',
    message: `${name} was imported with ${inputs.length} inputs; that number stays.`,
  })
}

/** What the translated code relies on. */
function fixedPart(control: ShaderControl): string {
  const options = control.type === 'select' ? control.options.map(({ value }) => value) : []
  return JSON.stringify([control.name, control.type, options])
}

/** The schema does not hold the values and names of controls against each other. */
function checkDeclarations(shader: CustomShaderDefinition): void {
  if (shader.kind === 'transition' && shader.inputs.length > 0) {
    refuseField({
      code: 'too_many_inputs',
      pointer: '/inputs',
      message: 'A transition shader reads its two clips only, so it has no layer inputs.',
    })
  }
  for (const [index, control] of shader.controls.entries()) {
    const issue = controlIssue(control)
    const message = `${control.name}: ${issue}`
    if (issue) refuseField({ code: 'control_invalid', pointer: `/controls/${index}`, message })
  }
  for (const list of ['controls', 'inputs', 'passes'] as const) {
    for (const [index, { name }] of (shader[list] ?? []).entries()) {
      // The entry being checked is already part of the shader, so its list and index go along with
      // the name.
      const message = checkShaderNames(shader, { list, index }, name)?.message
      if (message) refuseField({ code: 'control_invalid', pointer: `/${list}/${index}/name`, message })
    }
  }
}

/** A control or input in the place of one that is gone takes over its values and keys. */
export function renamedFields(
  before: CustomShaderDefinition,
  after: CustomShaderDefinition,
): Record<'controls' | 'inputs', Record<string, string>> {
  const renamed = (list: 'controls' | 'inputs') => {
    const old = before[list].map(({ name }) => name)
    const next = after[list].map(({ name }) => name)
    const pairs = old.flatMap((name, at) => {
      const successor = next[at]
      // Going from a, b to c, b gives a → c. Swapping a and b gives nothing, since both names live
      // on, and dropping a from a, b gives nothing either, since b moved up but was there before.
      return successor && !next.includes(name) && !old.includes(successor) ? [[name, successor]] : []
    })
    return Object.fromEntries(pairs) as Record<string, string>
  }
  return { controls: renamed('controls'), inputs: renamed('inputs') }
}
