// What the page says itself: one sentence at a time, in the player's language, over whatever shows. Also old browsers read this file, so
// it is written for them.
var Words = (function () {
  var table = {
    en: {
      cannotRun: 'This browser can\'t run the game. Update it, or open the page in another one.',
      noPicture: 'This browser can\'t draw the game. Turn on its hardware acceleration, or open the page in another one.',
      offline: 'The kitchen can\'t be reached. It goes on by itself as soon as the line is back.',
      running: 'The game is open in another tab. Close it there, and it goes on here.',
      taken: 'The game has gone on in another tab. Tap to play here again.',
      nothingKept: 'This browser keeps nothing for this page: your progress ends with it. Tap to play.',
      notKept: 'Your progress can\'t be kept at the moment. Free some space on this device, and it will be.',
      stopped: 'Sorry, something went wrong. Tap to go on from where you were.',
      left: 'See you soon! Tap to play again.'
    },
    de: {
      cannotRun: 'In diesem Browser läuft das Spiel nicht. Aktualisiere ihn, oder öffne die Seite in einem anderen.',
      noPicture: 'Dieser Browser kann das Spiel nicht zeichnen. Schalte seine Hardwarebeschleunigung ein, oder nimm einen anderen.',
      offline: 'Die Küche ist nicht zu erreichen. Es geht von selbst weiter, sobald die Verbindung wieder da ist.',
      running: 'Das Spiel ist schon in einem anderen Tab offen. Schließe es dort, dann geht es hier weiter.',
      taken: 'Das Spiel ging in einem anderen Tab weiter. Tippe, um wieder hier zu spielen.',
      nothingKept: 'Dieser Browser hebt für diese Seite nichts auf: Dein Spielstand endet mit ihr. Tippe, um zu spielen.',
      notKept: 'Dein Spielstand kann gerade nicht gesichert werden. Mach auf diesem Gerät etwas Platz, dann geht es wieder.',
      stopped: 'Entschuldige, da ging etwas schief. Tippe, um dort weiterzuspielen, wo du warst.',
      left: 'Bis bald! Tippe, um wieder zu spielen.'
    },
    es: {
      cannotRun: 'El juego no funciona en este navegador. Actualízalo o abre la página en otro.',
      noPicture: 'Este navegador no puede dibujar el juego. Activa la aceleración por hardware o abre la página en otro.',
      offline: 'No hay conexión con la cocina. En cuanto vuelva, el juego sigue solo.',
      running: 'El juego está abierto en otra pestaña. Ciérralo allá y seguirá aquí.',
      taken: 'Seguiste jugando en otra pestaña. Toca para volver a jugar aquí.',
      nothingKept: 'Este navegador no guarda nada de esta página: al cerrarla, pierdes tu progreso. Toca para jugar.',
      notKept: 'Tu progreso no se puede guardar ahora. Libera espacio en este dispositivo y se guardará.',
      stopped: 'Perdón, algo salió mal. Toca para seguir donde estabas.',
      left: '¡Hasta pronto! Toca para volver a jugar.'
    },
    fr: {
      cannotRun: 'Le jeu ne fonctionne pas dans ce navigateur. Mets-le à jour ou ouvre la page dans un autre.',
      noPicture: 'Ce navigateur ne peut pas afficher le jeu. Active l\'accélération matérielle ou ouvre la page dans un autre.',
      offline: 'La cuisine est injoignable. Le jeu reprendra tout seul dès que la connexion reviendra.',
      running: 'Le jeu est ouvert dans un autre onglet. Ferme-le là-bas et il continuera ici.',
      taken: 'Le jeu a continué dans un autre onglet. Appuie pour reprendre ici.',
      nothingKept: 'Ce navigateur ne garde rien pour cette page : ta progression disparaîtra avec elle. Appuie pour jouer.',
      notKept: 'Ta progression ne peut pas être sauvegardée pour l\'instant. Libère de la place sur cet appareil.',
      stopped: 'Aïe, quelque chose a mal tourné. Appuie pour reprendre où tu en étais.',
      left: 'À bientôt ! Appuie pour rejouer.'
    },
    it: {
      cannotRun: 'Il gioco non funziona in questo browser. Aggiornalo o apri la pagina in un altro.',
      noPicture: 'Questo browser non riesce a disegnare il gioco. Attiva l\'accelerazione hardware o apri la pagina in un altro.',
      offline: 'La cucina non è raggiungibile. Riprende tutto da solo appena torna la connessione.',
      running: 'Il gioco è aperto in un\'altra scheda. Chiudilo lì e continuerà qui.',
      taken: 'Il gioco è andato avanti in un\'altra scheda. Tocca per giocare di nuovo qui.',
      nothingKept: 'Questo browser non conserva nulla di questa pagina: se la chiudi, perdi i tuoi progressi. Tocca per giocare.',
      notKept: 'Al momento i tuoi progressi non si possono salvare. Libera spazio su questo dispositivo.',
      stopped: 'Scusa, qualcosa è andato storto. Tocca per riprendere da dove eri.',
      left: 'A presto! Tocca per giocare di nuovo.'
    },
    pt: {
      cannotRun: 'O jogo não funciona neste navegador. Atualize-o ou abra a página em outro.',
      noPicture: 'Este navegador não consegue desenhar o jogo. Ative a aceleração de hardware ou abra a página em outro.',
      offline: 'Não dá para chegar à cozinha. O jogo continua sozinho assim que a conexão voltar.',
      running: 'O jogo está aberto em outra aba. Feche-o lá e ele continua aqui.',
      taken: 'O jogo continuou em outra aba. Toque para jogar aqui de novo.',
      nothingKept: 'Este navegador não guarda nada desta página: seu progresso termina com ela. Toque para jogar.',
      notKept: 'Seu progresso não pode ser salvo agora. Libere espaço neste aparelho.',
      stopped: 'Desculpe, algo deu errado. Toque para continuar de onde parou.',
      left: 'Até logo! Toque para jogar de novo.'
    }
  };
  // What is no language counts as none: links are cut and mixed up on their way.
  var known = /^[a-z]{2}(?![a-z])[\w-]*/i;
  var wanted = known.exec((/[?&]language=([^&]*)/.exec(location.search) || [])[1]) || known.exec(Zestoria.language);
  var chosen = wanted ? wanted[0].slice(0, 2).toLowerCase() + wanted[0].slice(2) : [];
  var languages = [].concat(chosen, navigator.languages || navigator.language || [], 'en');
  var language = languages.map(function (one) { return one.split(/[-_]/)[0]; }).filter(function (one) { return table[one]; })[0];
  var sentences = table[language];
  document.documentElement.lang = language;
  var place = document.getElementById('words'), said = '', then;

  place.onclick = function () {
    var act = then;
    if (!act) return;
    say('');
    act();
  };
  // With `tapped` the sentence lies over everything and waits for the player; without it he can play on below.
  function say(name, tapped) {
    if (name === 'offline' && (then || said === name)) return;  // what he has to answer stays
    said = name;
    then = tapped;
    place.textContent = name && sentences[name];
    place.className = tapped ? 'waits' : '';
  }

  // The shortest program that catches an exception.
  var program = [0, 97, 115, 109, 1, 0, 0, 0, 1, 4, 1, 96, 0, 0, 3, 2, 1, 0, 10, 8, 1, 6, 0, 6, 64, 25, 11, 11];
  var canPlay = Boolean(window.WebAssembly && WebAssembly.validate(new Uint8Array(program)));
  if (!canPlay) say('cannotRun');
  return {
    canPlay: canPlay,
    languages: languages,  // of the player, the best one first: somebody may have chosen it for him
    say: say,
    takeBack: function (name) {  // if it still shows
      if (said === name) say('');
    }
  };
})();
