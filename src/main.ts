/** Loads the modules in their order, from the ground up, then starts the app. */
import './foundation/qz';
import './lang';
import './foundation/util';
import './foundation/native';
import './foundation/net';
import './foundation/store';
import './foundation/icons';
import './foundation/ui';
import './diary/engine';
import './market/cbr';
import './market/cb';
import './market/fx';
import './market/earn';
import './market/currency';
import './account/server';
