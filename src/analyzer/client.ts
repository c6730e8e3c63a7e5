import "./queries";
