// Nobody undoes before the first words are there.
import "./undo";
