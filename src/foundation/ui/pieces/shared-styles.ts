/** Imports the style sheets of elements that are used as markup only and have no code of their own. */
import './buttons.css';
import './panes.css';
import './fields.css';
import './lists.css';
