/** The English texts, entered before anything speaks: every other language reaches a phrase through them. */
import { i18n } from '../../foundation/i18n';
import common from './common';
import foundation from './foundation';
import market from './market';

for (const area of [common, foundation, market]) i18n.add('en', area);
