/*
 * Turns a script into the body of a function in which arithmetic runs through helpers such as
 * `$add` and the last value is returned. The script is parsed once, and a walk that reaches
 * children before their parents collects the names to declare and registers the edits. That order
 * is what lets wrapped nodes nest properly. The edited text is put together only after the walk.
 */
import { type AnyNode, type AssignmentExpression, type Program, parse, type Token } from 'acorn'
import { fullAncestor } from 'acorn-walk'
import { SourceEdits } from './expression-source-edits'
import { EXPRESSION_NAMES } from './expression-vocabulary'

/** Arithmetic of the language works on lists as well. */
const OPERATIONS: Readonly<Record<string, string>> = { '+': '$add', '-': '$sub', '*': '$mul', '/': '$div' }
/**
 * Anchored at both ends, so brackets, spaces or comments within the stretch leave the call as it
 * is; the replacement would cut them out.
 */
const PLACEMENT_AT_TIME = /^\.(position|scale|rotation|opacity|anchorPoint)\.valueAtTime\($/
const PATTERN_PARTS = new Set(['Identifier', 'ArrayPattern', 'ObjectPattern', 'Property', 'RestElement'])

export function parseExpression(source: string, onToken?: Token[]): Program {
  return parse(source, { ecmaVersion: 2023, onToken })
}

/** The body of a function that returns the value of the script's last statement. Throws where there is no script. */
export function expressionBody(source: string): string {
  const tokens: Token[] = []
  const program = parseExpression(source, tokens)
  const edits = new SourceEdits(source, tokens)
  /** A name that a script sets without declaring it is its own. */
  const names = new Set(['$result'])
  fullAncestor(program, (node, _state, ancestors, type) => {
    // Names of the language stay undeclared, so `time = 2` reaches the language's own `time`
    // instead of a new variable.
    if (
      type === 'VariablePattern' &&
      'name' in node &&
      isSet(ancestors) &&
      !EXPRESSION_NAMES.has(String(node.name))
    ) {
      names.add(String(node.name))
    }
    // Statements in branches and loops count as well, so whichever ran last leaves its value;
    // those in functions do not.
    if (node.type === 'ExpressionStatement' && !ancestors.some(hasOwnScope)) {
      edits.wrap('$result = (', node.start, node.expression.end)
    }
    rewriteNode(node, edits)
  })
  // The inner block lets a script declare with `let` a name that is also listed in the `var`, and
  // the line break ends a trailing `//` comment before the brace.
  return `'use strict'; var ${[...names].join(', ')}; { ${edits.apply()}\n} return $result`
}

function rewriteNode(node: AnyNode, edits: SourceEdits): void {
  // `1 + 2 * 3` becomes `$add(1 , $mul(2 , 3))`.
  if (node.type === 'BinaryExpression') {
    const operation = OPERATIONS[node.operator]
    if (!operation) return
    edits.replaceToken(edits.tokenAfter(node.left.end, node.operator), ',')
    edits.wrap(`${operation}(`, node.start, node.end)
  } else if (node.type === 'UnaryExpression' && node.operator === '-') {
    edits.replaceToken(edits.tokenAt(node.start), '')
    edits.wrap('$neg(', node.start, node.end)
  } else if (node.type === 'AssignmentExpression') {
    rewriteAssignment(node, edits)
  } else if (node.type === 'CallExpression' && node.callee.type === 'MemberExpression') {
    const { object } = node.callee
    const [time, ...rest] = node.arguments
    if (object.type !== 'MemberExpression' || !time || rest.length > 0) return
    const [, name] = PLACEMENT_AT_TIME.exec(edits.text(object.object.end, time.start)) ?? []
    if (!name || time.type === 'SpreadElement') return
    // `ball.scale.valueAtTime(2)` becomes `__readAt(ball, 'scale', 2)`; the call's own bracket
    // closes it, hence the empty closing.
    edits.replace(object.object.end, time.start, `, '${name}', `)
    edits.wrap('__readAt(', node.start, node.end, '')
  }
}

/** `a += b` becomes `a = $add(a, b)`; of any other target, object and key are worked out once. */
function rewriteAssignment({ left, operator, start, end }: AssignmentExpression, edits: SourceEdits): void {
  const operation = OPERATIONS[operator.slice(0, -1)]
  if (!operation) return
  const token = edits.tokenAfter(left.end, operator)
  if (left.type === 'Identifier') {
    edits.replaceToken(token, `= ${operation}(${left.name}, `)
    edits.wrap('', start, end)
  } else if (left.type === 'MemberExpression' && left.start === start && left.object.type !== 'Super') {
    const { object, property, computed } = left
    if (property.type === 'PrivateIdentifier') return
    if (computed) {
      edits.replaceToken(edits.tokenAfter(object.end, '['), ', ')
      edits.replaceToken(edits.tokenAfter(property.end, ']'), '')
    } else {
      const dot = edits.tokenAfter(object.end, '.')
      edits.replace(dot.start, property.end, `, '${edits.text(property.start, property.end)}'`)
    }
    // The right side goes in as a function, so `a[i++] += 5` turns into `$update(a, i++, $add, ()
    // => (5))`, spaces aside.
    edits.replaceToken(token, `, ${operation}, () => (`)
    edits.wrap('$update(', start, end, '))')
  }
}

function isSet(ancestors: readonly AnyNode[]): boolean {
  // Goes up past nested patterns, so in `[a, b] = pair` both names count as set, whereas those of
  // `let [a, b] = pair` end at a declarator.
  const holder = ancestors.findLast(({ type }) => !PATTERN_PARTS.has(type))?.type
  return holder === 'AssignmentExpression' || holder === 'ForOfStatement' || holder === 'ForInStatement'
}

function hasOwnScope({ type }: AnyNode): boolean {
  return type.includes('Function') || type === 'ClassBody'
}
