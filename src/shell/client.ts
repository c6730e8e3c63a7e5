import "./layout-queries";
import "./mount";
