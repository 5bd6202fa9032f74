/**
 * Holds German texts for editing and importing shaders and for the matching history entries. The
 * hints for controls and inputs contain code, params. and input_ with a name in angle brackets,
 * which has to stay as it is because the user types it into the shader. leave.text gives the rule
 * behind the closing dialog: a shader that does not draw yet cannot be saved, so the choice is to
 * go on editing or to discard.
 */
export const shaderEditor = {
  title: 'Shader {{name}}',
  shaderName: 'Name des Shaders',
  code: 'Code',
  save: 'Speichern',
  duplicate: 'Duplizieren',
  reorder: '{{name}} verschieben',
  remove: '{{name}} entfernen',
  controls: {
    title: 'Regler',
    hint: 'Sie stehen im Inspektor. Der Code liest sie als params.<name>.',
    empty: 'Noch keine Regler.',
    add: 'Regler hinzufügen',
    type: 'Art',
    min: 'Min.',
    max: 'Max.',
    default: 'Standard',
    types: {
      number: 'Zahl',
      int: 'Ganze Zahl',
      angle: 'Winkel',
      color: 'Farbe',
      point: 'Punkt',
      checkbox: 'Kontrollkästchen',
      select: 'Auswahl',
    },
  },
  inputs: {
    title: 'Eingänge',
    hint: 'Andere Ebenen. Der Code liest sie mit input_<name>(uv).',
    empty: 'Er liest keine andere Ebene.',
    add: 'Eingang hinzufügen',
    required: 'Braucht eine Ebene',
    consume: 'Die Ebene selbst ausblenden',
    wrap: {
      label: 'Jenseits der Ränder',
      clamp: 'Rand strecken',
      repeat: 'Wiederholen',
      mirror: 'Spiegeln',
    },
    filter: {
      label: 'Skalierung',
      linear: 'Weich',
      nearest: 'Scharfe Pixel',
    },
  },
  uses: {
    title: 'Verwendet von',
    empty: 'Noch keine Ebene verwendet diesen Shader.',
    fork: 'Kopie für diese Ebene anlegen',
  },
  kinds: {
    effect: 'Effekt',
    generator: 'Ebene',
    transition: 'Übergang',
  },
  own: 'In diesem Projekt',
  delete: '{{name}} löschen, auch wo er verwendet wird',
  starter: {
    effectName: 'Mein Shader',
  },
  leave: {
    title: 'Ohne Speichern schließen?',
    text: 'Der Shader zeichnet noch nicht. Darum lassen sich deine Änderungen nicht speichern.',
    stay: 'Weiter bearbeiten',
    discard: 'Änderungen verwerfen',
  },
}

/**
 * use is the button that carries out the import, while useAs labels the choice of what the shader
 * becomes. replace is a separate text for putting the code in place of an existing shader.
 */
export const shaderImport = {
  title: 'Shader importieren',
  dialect: 'Art des Codes',
  useAs: 'Verwenden als',
  source: 'Code',
  paste: 'Code hier einfügen',
  name: 'Name',
  license: 'Lizenz',
  author: 'Urheber',
  url: 'Link',
  use: 'Importieren',
  replace: 'Shader ersetzen',
}

/**
 * The uppercase keys are looked up as they stand, so renaming one here would leave its history
 * entry without this text. Effect and transition creation deliberately read alike as separate
 * keys.
 */
export const history = {
  ADD_LIBRARY_SHADER_LAYER: 'Shader-Ebene hinzufügen',
  APPLY_LIBRARY_SHADER: 'Shader anwenden',
  CREATE_SHADER_EFFECT: 'Neuer Shader',
  CREATE_SHADER_TRANSITION: 'Neuer Shader',
  SET_LIBRARY_TRANSITION: 'Shader des Übergangs ändern',
}

/**
 * The default export gathers the same three objects that are also exported by name, so a new group
 * has to be added here too.
 */
export default { history, shaderEditor, shaderImport }
