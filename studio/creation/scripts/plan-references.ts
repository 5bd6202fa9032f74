import type { PlanCall } from './call-schema'
import type { PlanNode, ScenePlan } from './plan-schema'

export function childrenOf(node: PlanNode): readonly string[] {
  return node.kind === 'group' || node.kind === 'precomp' ? node.children : []
}

/** The node that holds each node. */
export function containersOf(nodes: readonly PlanNode[]): Map<string, PlanNode> {
  return new Map(nodes.flatMap((node) => childrenOf(node).map((child) => [child, node] as const)))
}

/** The nearest precomp around every node, camera and light; an empty text for the top level. */
export function precompOwners({ nodes, cameras, lights }: ScenePlan): Map<string, string> {
  const containers = containersOf(nodes)
  const owners = new Map<string, string>()
  for (const { id } of [...cameras, ...lights]) owners.set(id, '')
  for (const node of nodes) {
    const seen = new Set<PlanNode>()
    let around = containers.get(node.id)
    while (around && around.kind !== 'precomp' && !seen.has(around)) {
      seen.add(around)
      around = containers.get(around.id)
    }
    owners.set(node.id, around?.kind === 'precomp' ? around.id : '')
    if (node.kind !== 'precomp') continue
    for (const { id } of [...node.cameras, ...node.lights]) owners.set(id, node.id)
  }
  return owners
}

/** The other node that a call names, and the field that names it. */
export function targetOf(call: PlanCall): { field: string; id: string } | undefined {
  const named = {
    target: 'target' in call ? call.target : undefined,
    toNode: 'toNode' in call ? call.toNode : undefined,
    subjectNode: 'subjectNode' in call ? call.subjectNode : undefined,
  }
  const found = Object.entries(named).find(([, id]) => id !== undefined)
  return found && { field: found[0], id: found[1]! }
}
