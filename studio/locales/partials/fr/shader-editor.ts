/**
 * Holds the French wording for editing shaders, importing them and naming shader steps in the
 * history. In the editor part, the two `hint` texts under `controls` and `inputs` quote the code
 * syntax, so `params.` and `input_` stay as they are and the name in angle brackets is an example,
 * not a placeholder to fill. `delete` warns that removal also reaches the places where the shader
 * is used, while `remove` names just the item. `leave` covers a shader that renders nothing yet,
 * whose changes cannot be saved.
 */
export const shaderEditor = {
  title: 'Shader {{name}}',
  shaderName: 'Nom du shader',
  code: 'Code',
  save: 'Enregistrer',
  duplicate: 'Dupliquer',
  reorder: 'Déplacer {{name}}',
  remove: 'Supprimer {{name}}',
  controls: {
    title: 'Réglages',
    hint: 'Ils s’affichent dans l’inspecteur. Le code les lit avec params.<name>.',
    empty: 'Aucun réglage pour l’instant.',
    add: 'Ajouter un réglage',
    type: 'Type',
    min: 'Min',
    max: 'Max',
    default: 'Défaut',
    types: {
      number: 'Nombre',
      int: 'Nombre entier',
      angle: 'Angle',
      color: 'Couleur',
      point: 'Point',
      checkbox: 'Case à cocher',
      select: 'Choix',
    },
  },
  inputs: {
    title: 'Entrées',
    hint: 'D’autres calques. Le code les lit avec input_<name>(uv).',
    empty: 'Il ne lit aucun autre calque.',
    add: 'Ajouter une entrée',
    required: 'Nécessite un calque',
    consume: 'Masquer le calque lui-même',
    wrap: {
      label: 'Au-delà des bords',
      clamp: 'Étirer le bord',
      repeat: 'Répéter',
      mirror: 'Miroir',
    },
    filter: {
      label: 'Mise à l’échelle',
      linear: 'Lisse',
      nearest: 'Pixels nets',
    },
  },
  uses: {
    title: 'Utilisé par',
    empty: 'Aucun calque n’utilise encore ce shader.',
    fork: 'Créer une copie pour ce calque',
  },
  kinds: {
    effect: 'Effet',
    generator: 'Calque',
    transition: 'Transition',
  },
  own: 'Dans ce projet',
  delete: 'Supprimer {{name}}, y compris là où il est utilisé',
  starter: {
    effectName: 'Mon shader',
  },
  leave: {
    title: 'Quitter sans enregistrer ?',
    text: 'Le shader n’affiche encore rien : vos modifications ne peuvent pas être enregistrées.',
    stay: 'Continuer',
    discard: 'Ignorer les modifications',
  },
}

/**
 * The import form has its own top-level key, so its `source`, `name` and `title` do not collide
 * with those of the editor.
 */
export const shaderImport = {
  title: 'Importer un shader',
  dialect: 'Type de code',
  useAs: 'Utiliser comme',
  source: 'Code',
  paste: 'Collez le code ici',
  name: 'Nom',
  license: 'Licence',
  author: 'Auteur',
  url: 'Lien',
  use: 'Importer',
  replace: 'Remplacer le shader',
}

/**
 * The upper-case keys identify history actions and must match them letter for letter. Creating an
 * effect and creating a transition share one label, so the history shows both as "Nouveau shader".
 */
export const history = {
  ADD_LIBRARY_SHADER_LAYER: 'Ajouter un calque de shader',
  APPLY_LIBRARY_SHADER: 'Appliquer le shader',
  CREATE_SHADER_EFFECT: 'Nouveau shader',
  CREATE_SHADER_TRANSITION: 'Nouveau shader',
  SET_LIBRARY_TRANSITION: 'Modifier le shader de la transition',
}

/**
 * `shaderEditor` is extended by the shaders-p2 object, which also has a `uses` branch; the two
 * must be merged at that depth to keep both sets of texts.
 */
export default { history, shaderEditor, shaderImport }
