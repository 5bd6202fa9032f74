/*
 * Finds out what a script refers to from its syntax tree, without running it, and renames those
 * references in the source text. A scan first collects the variables that hold layers, then walks
 * the tree with its ancestors to pair each layer with the properties read from it, and last adds
 * the compositions that did not merely lead to a layer. Rewriting replaces single arguments by
 * their positions in the text, so everything between them stays as it was typed. A source that
 * does not parse has no dependencies and comes back from rewriting unchanged.
 */
import { parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import type { AnyNode, CallExpression, Program } from 'acorn'
import { full, fullAncestor } from 'acorn-walk'
import { lastOf } from '@/base/known-entries'
import { LruCache } from '@/base/lru-cache'
import type { TimelineItem } from '@/document/records'
import { parseExpression } from './expression-source'
import { SourceEdits } from './expression-source-edits'

/**
 * For a layer, `property` can also be the word `layer`, when the layer is used as a whole, or a
 * member name that the table below does not list.
 */
export type ExpressionDependency =
  | { kind: 'item'; itemId: string; property: string }
  /** By name or number, in the own composition or in another. */
  | { kind: 'layer'; layer: string | number; property: string; comp?: string }
  | { kind: 'comp'; comp: string }

/**
 * Without `comp` the layer belongs to the script's own composition.
 */
type LayerName = Pick<Extract<ExpressionDependency, { kind: 'layer' }>, 'layer' | 'comp'>

/** The properties behind the members of a layer; any other member stands for itself. */
const PROPERTIES_OF_MEMBER: Readonly<Record<string, readonly string[]>> = {
  anchorPoint: ['anchor'],
  xRotation: ['rotationX'],
  yRotation: ['rotationY'],
  zRotation: ['rotation'],
  orientation: ['orientationX', 'orientationY', 'orientationZ'],
  pointOfInterest: ['pointOfInterestX', 'pointOfInterestY', 'pointOfInterestZ'],
  ...Object.fromEntries(
    ['toComp', 'fromComp', 'toWorld', 'fromWorld', 'toCompVec'].map((name) => [
      name,
      ['position', 'scale', 'rotation', 'anchor'],
    ]),
  ),
}

/**
 * Enough for a node known to be a call, since `layerNamed` looks up variables for identifiers
 * alone.
 */
const NO_VARIABLES: ReadonlyMap<string, LayerName> = new Map()

/**
 * The source text alone decides the result, so it can be the key. Callers share the cached list
 * and must not change it.
 */
const dependencies = new LruCache<string, readonly ExpressionDependency[]>({ maxEntries: 1000 })

/** The layers, items and compositions that a script names; none where it is no script. */
export function scanExpressionDependencies(source: string): readonly ExpressionDependency[] {
  // An empty list is truthy, so scripts without references and sources that do not parse are
  // answered from the cache too.
  const known = dependencies.get(source)
  if (known) return known
  const program = programOf(source)
  const found = program ? findDependencies(program) : []
  dependencies.set(source, found)
  return found
}

/** The layer that a script names by its number from 1, its label or its id; −1 without one. */
export function layerIndexOf(layers: readonly TimelineItem[], key: string | number): number {
  // A key of 2.4 rounds to 2 and gives index 1; a key of 0 gives index −1, where no layer is, and
  // so −1.
  if (typeof key === 'number') return layers[Math.round(key) - 1] ? Math.round(key) - 1 : -1
  // A label goes before an id, and the first of several equal labels wins.
  const byLabel = layers.findIndex(({ label }) => label === key)
  return byLabel >= 0 ? byLabel : layers.findIndex(({ id }) => id === key)
}

/** The script with the ids in its `prop` and `layer` calls mapped, and the labels of layers beside its own. */
export function rewriteExpressionReferences(
  source: string,
  mapId: (id: string) => string,
  mapLabel: (label: string) => string = (label) => label,
): string {
  const program = programOf(source)
  if (!program) return source
  const edits = new SourceEdits(source, [])
  full(program, (node) => {
    // `calledName` gives the member name too, so `thisComp.layer("a")` passes as well as a bare
    // `prop("a", "b")`.
    if (node.type !== 'CallExpression' || !['prop', 'layer', 'audioLevel'].includes(calledName(node))) return
    const [reference] = node.arguments
    const name = literalOf(reference)
    if (!reference || typeof name !== 'string') return
    const id = mapId(name)
    // A label is mapped only if `mapId` left the name alone and the call is `thisComp.layer(...)`;
    // a layer of another composition keeps its label.
    const next = id === name && isLayerOfOwnComp(node) ? mapLabel(name) : id
    if (next !== name) edits.replace(reference.start, reference.end, JSON.stringify(next))
  })
  return edits.apply()
}

function findDependencies(program: Program): ExpressionDependency[] {
  const found = new Map<string, ExpressionDependency>()
  // The JSON text as key merges repeated references and keeps the order in which they were first
  // found.
  const add = (dependency: ExpressionDependency) => found.set(JSON.stringify(dependency), dependency)
  const variables = layerVariables(program)
  const compsOfLayers = new Set<AnyNode>()

  fullAncestor(program, (node, _state, ancestors) => {
    const layer = layerNamed(node, variables, compsOfLayers)
    if (layer) {
      for (const property of propertiesRead(ancestors)) add({ kind: 'layer', ...layer, property })
    }
    if (node.type !== 'CallExpression' || node.callee.type !== 'Identifier') return
    const [first, second] = node.arguments.map(literalOf)
    if (node.callee.name === 'prop' && typeof first === 'string' && typeof second === 'string') {
      if (parsePropertyKey(second)) add({ kind: 'item', itemId: first, property: second })
    }
  })
  // Has to run after the walk above, which fills `compsOfLayers`. Otherwise `comp("a").layer(1)`
  // would count as a use of the whole composition besides the layer.
  full(program, (node) => {
    const comp = compNamed(node)
    if (comp !== undefined && !compsOfLayers.has(node)) add({ kind: 'comp', comp })
  })
  return [...found.values()]
}

function programOf(source: string): Program | null {
  try {
    return parseExpression(source)
  } catch {
    return null
  }
}

/** Variables that hold a layer from where they are set. */
function layerVariables(program: Program): ReadonlyMap<string, LayerName> {
  const variables = new Map<string, LayerName>()
  full(program, (node) => {
    // Declarations and assignments are brought to one pair of target and value; for other nodes
    // both are undefined.
    const [target, value] =
      node.type === 'VariableDeclarator'
        ? [node.id, node.init]
        : node.type === 'AssignmentExpression'
          ? [node.left, node.right]
          : []
    // The variables found so far are passed in, so an alias resolves as well: after `a =
    // thisComp.layer(1)`, `b = a` gives `b` the same layer.
    const layer = value && layerNamed(value, variables)
    if (layer && target?.type === 'Identifier') variables.set(target.name, layer)
  })
  return variables
}

function layerNamed(
  node: AnyNode,
  variables: ReadonlyMap<string, LayerName>,
  compsOfLayers?: Set<AnyNode>,
): LayerName | undefined {
  if (node.type === 'Identifier') return variables.get(node.name)
  if (node.type !== 'CallExpression' || node.callee.type !== 'MemberExpression') return undefined
  // The key must be a literal; a layer chosen by a computed key is not recognised.
  const layer = literalOf(node.arguments[0])
  const { object } = node.callee
  if (calledName(node) !== 'layer' || layer === undefined) return undefined
  if (object.type === 'Identifier' && object.name === 'thisComp') return { layer }
  const comp = compNamed(object)
  if (comp === undefined) return undefined
  compsOfLayers?.add(object)
  return { layer, comp }
}

function isLayerOfOwnComp(node: CallExpression): boolean {
  const layer = layerNamed(node, NO_VARIABLES)
  return layer !== undefined && layer.comp === undefined
}

function compNamed(node: AnyNode): string | undefined {
  if (node.type !== 'CallExpression' || node.callee.type !== 'Identifier') return undefined
  const name = literalOf(node.arguments[0])
  return node.callee.name === 'comp' && typeof name === 'string' ? name : undefined
}

/** The last ancestor is the layer itself. */
function propertiesRead(ancestors: readonly AnyNode[]): readonly string[] {
  const node = lastOf(ancestors)
  const parent = ancestors.at(-2)
  // Storing a layer reads nothing yet; the reads are counted where the variable is used.
  if (parent?.type === 'VariableDeclarator' || parent?.type === 'AssignmentExpression') return []
  // Any other use, such as passing the layer to a function, depends on the whole layer. Comparing
  // `object` matters because the layer may also be the key, as in `list[layer]`.
  if (parent?.type !== 'MemberExpression' || parent.object !== node) return ['layer']
  const name = memberName(parent)
  // `transform` is only a step on the way: in `layer.transform.xRotation` the inner member
  // expression takes the place of the layer, and the result is `rotationX`.
  if (name === 'transform') return propertiesRead(ancestors.slice(0, -1))
  // The own-property check keeps a member such as `toString` from finding what the table inherits.
  return Object.hasOwn(PROPERTIES_OF_MEMBER, name) ? PROPERTIES_OF_MEMBER[name]! : [name]
}

function calledName({ callee }: CallExpression): string {
  if (callee.type === 'Identifier') return callee.name
  return callee.type === 'MemberExpression' ? memberName(callee) : ''
}

function memberName({ property, computed }: Extract<AnyNode, { type: 'MemberExpression' }>): string {
  // `a["b"]` gives `b`, while `a[i]` gives an empty name.
  if (computed) return String(literalOf(property) ?? '')
  return 'name' in property ? property.name : ''
}

function literalOf(node: AnyNode | undefined): string | number | undefined {
  // A template string is another type of node, so it does not count as a literal even without
  // placeholders.
  if (node?.type !== 'Literal') return undefined
  return typeof node.value === 'string' || typeof node.value === 'number' ? node.value : undefined
}
