/**
 * Words in French where projects are stored and how they move between the browser and a folder.
 * Plural pairs change more than the noun: browserFacts with 1 ends in "le supprime", with 3 in
 * "les supprime". The singular of bringAlong omits the number. Moving takes both values, so count
 * 3 and name "Films" give "3 projets se trouvent maintenant dans « Films »". The someLeft,
 * otherVersion and moveFailed texts tell the user where the work still is when a move is partial.
 * Clearing browser data deletes projects stored there, a warning that must survive rewording.
 */
export default {
  workspaces: {
    title: 'Où se trouvent vos projets',
    text: 'Dans un dossier à vous, vous pouvez les voir, les copier et les sauvegarder.',
    browser: 'Ce navigateur',
    browserFacts_one: '{{count}} projet. Effacer les données du navigateur le supprime.',
    browserFacts_other: '{{count}} projets. Effacer les données du navigateur les supprime.',
    browserEmpty: 'Aucun projet',
    chosen: 'Dossier, choisi {{time}}',
    isOpen: 'Ouvert',
    choose: 'Choisir un dossier…',
    forget: 'Retirer {{name}} de la liste',
    forgetHint: 'Retirer de la liste. Le dossier reste tel quel.',
    bringAlong_one: 'Emporter le projet de ce navigateur',
    bringAlong_other: 'Emporter les {{count}} projets de ce navigateur',
    bringHere: 'Amener ici',
    copyHere: 'Copier des projets d’un dossier…',
    copyHint:
      'Pour les projets de Studio dans votre navigateur : choisissez-y un dossier pour eux, puis sélectionnez-le ici. Ils y restent aussi.',
    noneInFolder: '« {{name}} » ne contient aucun projet de Studio dans votre navigateur.',
    moving: 'Transfert de vos projets',
    moved_one: '{{count}} projet se trouve maintenant dans « {{name}} »',
    moved_other: '{{count}} projets se trouvent maintenant dans « {{name}} »',
    someLeft_one: '{{count}} projet est encore dans ce navigateur',
    someLeft_other: '{{count}} projets sont encore dans ce navigateur',
    moveFailed: 'Vos projets sont encore dans ce navigateur',
    otherVersion:
      'Le dossier en contient déjà une autre version. Ouvrez les deux et gardez celle qu’il vous faut.',
    refused:
      'Studio ne peut pas utiliser « {{name}} ». Choisissez à nouveau le dossier et autorisez l’accès, ou choisissez-en un autre.',
    noFolders:
      'Ce navigateur ne peut pas ouvrir de dossiers : vos projets restent donc dans son propre stockage. Dans Chrome ou Edge, ils peuvent se trouver dans un dossier à vous.',
    storage: {
      open: 'Stockage…',
      title: 'Enregistré par Studio',
      text: 'En plus de vos projets et de leurs médias, ceci occupe de l’espace.',
      caches: 'Caches',
      cachesText: 'Recréés dès qu’ils sont nécessaires.',
      unpacked: 'Films décompressés. Ils peuvent partir avec « {{name}} », depuis la corbeille.',
      saveCopy: 'Enregistrer une copie',
      failed: 'Le stockage n’a pas pu être modifié',
    },
    accessLost: {
      title: 'Studio ne peut plus utiliser « {{name}} »',
      text: 'Tant que vous ne l’autorisez pas à nouveau, rien ne peut être enregistré.',
    },
  },
}
