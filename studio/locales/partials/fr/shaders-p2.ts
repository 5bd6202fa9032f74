/**
 * Adds French wording for shader fields and compile status, and for undo steps that involve more
 * than one timeline. `tooSlow` and `heavy` both report a time per image in milliseconds and differ
 * in severity. The error count picks the plural: 1 gives "1 erreur", 3 gives "3 erreurs".
 */
export const shaderEditor = {
  newShader: 'Nouveau shader',
  editShader: 'Modifier le shader',
  library: { duplicate: 'Copier dans ce projet' },
  field: {
    name: 'Nom dans le code',
    label: 'Libellé',
    labelPlaceholder: 'Comme dans le code',
    description: 'Description',
    options: 'Options',
  },
  issues: 'Problèmes',
  status: {
    compiling: 'Compilation…',
    errors_one: '{{count}} erreur',
    errors_other: '{{count}} erreurs',
    quarantined: 'Arrêté : il bloquait la carte graphique',
    off: 'Désactivé',
    tooSlow: 'Trop lent : environ {{ms}} ms par image',
    heavy: 'Lourd : environ {{ms}} ms par image',
    ready: 'Prêt',
  },
  uses: { inComposition: 'Dans une autre timeline' },
}

/**
 * The `Refused` texts say the step did not happen and which timeline to undo in first; the `Over`
 * texts say it did happen and overrode a change made elsewhere. `mainTimeline` and
 * `anotherTimeline` are fillers for `timeline`: they start in lower case and carry their article
 * so that "faite dans" runs on into "la timeline principale".
 */
export const timelineHistory = {
  undoRefused:
    'L’annulation s’arrête ici. Après cette étape, une modification faite dans {{timeline}} a touché cette timeline. Annulez-la d’abord dans {{timeline}}.',
  redoRefused:
    'Le rétablissement s’arrête ici. Après l’annulation de cette étape, une modification faite dans {{timeline}} a touché cette timeline. Annulez-la d’abord dans {{timeline}}.',
  undoOver:
    'Annulé. Une modification ultérieure faite dans {{timeline}} ne peut plus y être annulée : elle est donc annulée ici aussi.',
  redoOver:
    'Rétabli. Une modification faite dans {{timeline}} après l’annulation de cette étape ne peut plus y être annulée ; cette étape la remplace.',
  mainTimeline: 'la timeline principale',
  anotherTimeline: 'une timeline supprimée',
}

/**
 * The shader part adds to an existing `shaderEditor` branch, while `timelineHistory` stands apart
 * from the `history` action names.
 */
export default { shaderEditor, timelineHistory }
