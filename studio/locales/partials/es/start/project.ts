/**
 * Spanish wording for a project file that was repaired, changed elsewhere, replaced, lost or
 * damaged. Keys ending in Kept follow up a headline by saying what was preserved. The button text
 * «No guardado. Reintentar» is quoted inside fileGone and fileDamaged, so it has to match the
 * label the user sees on screen.
 */
export default {
  project: {
    repaired: 'Este proyecto se reparó al abrirse',
    planUnreadable: 'No se pudo leer el plan de este proyecto',
    planKept: 'Permanece en el proyecto tal como está.',
    otherVersion: '{{name}} (otros cambios)',
    changedTwice: 'Otro programa cambió lo mismo en este proyecto',
    otherVersionKept: 'Su versión se conserva como el proyecto «{{name}}».',
    olderCopy: 'Una copia anterior ocupó el lugar del archivo de este proyecto',
    olderCopyKept: 'Tu trabajo queda como está. La copia se conserva como el proyecto «{{name}}».',
    fileGone:
      'El archivo del proyecto «{{name}}» ya no está. Tu trabajo sigue aquí: pulsa «No guardado. Reintentar» para escribirlo de nuevo.',
    fileDamaged:
      'El archivo del proyecto «{{name}}» está dañado. Tu trabajo sigue aquí: pulsa «No guardado. Reintentar» para escribirlo de nuevo. El archivo dañado se queda al lado.',
  },
}
